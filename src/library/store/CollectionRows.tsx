/*
 * Lists collections as rows, each with its title and a few small covers. A row navigates to its
 * collection by itself, so the parent passes no handler.
 */
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Icon } from '../../ui/icons/Icon'
import { smallCoverOf } from '../catalog/catalogFiles'
import type { CurationWithBooks } from '../catalog/curations'
import { LazyCover } from './LazyCover'
import './catalogBooks.css'

interface CollectionRowsProps {
  collections: CurationWithBooks[]
  coversEnabled?: boolean
}

/**
 * Counts the books looked at, not the covers shown: the cut comes before the filter. If the second
 * of the first three books has no small cover, the row shows two, and the fourth book doesn't move
 * up.
 */
const COVERS_PER_ROW = 3

export function CollectionRows({ collections, coversEnabled }: CollectionRowsProps) {
  return (
    <div className="inset-grouped">
      {collections.map(({ curation, books }) => (
        <button
          key={curation.id}
          type="button"
          className="row"
          onClick={() => navigateTo(ROUTES.bookstoreCollection(curation.id))}
        >
          <span className="row-main row-title">{curation.title}</span>
          <span className="catalog-collection-covers">
            {books
              .slice(0, COVERS_PER_ROW)
              .filter(smallCoverOf)
              .map((book) => (
                <LazyCover key={book.id} book={book} small enabled={coversEnabled} />
              ))}
          </span>
          <Icon name="chevron" className="chevron" />
        </button>
      ))}
    </div>
  )
}
