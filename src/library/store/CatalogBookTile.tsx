/*
 * Draws one catalog book as a single button with cover, title, author and fit band. A tap hands
 * the whole book to onOpen, so the parent decides where it leads.
 */
import type { CatalogBook } from '../catalog/catalogFiles'
import { BandChip } from './BandChip'
import { LazyCover } from './LazyCover'
import './catalogBooks.css'

interface CatalogBookTileProps {
  book: CatalogBook
  /**
   * Without a coverage the tile has no band chip.
   */
  coverage?: number
  coversEnabled?: boolean
  onOpen: (book: CatalogBook) => void
}

export function CatalogBookTile({ book, coverage, coversEnabled, onOpen }: CatalogBookTileProps) {
  return (
    <button type="button" className="catalog-tile" onClick={() => onOpen(book)}>
      <LazyCover book={book} enabled={coversEnabled} />
      <b className="one-line" lang="en">
        {book.title}
      </b>
      <small className="one-line">{book.author}</small>
      <BandChip coverage={coverage} />
    </button>
  )
}
