/*
 * Draws one book of the shelf as a cover that opens it, with buttons for its details and its
 * deletion, and leaves every action to the callbacks of its parent.
 */
import { useId } from 'react'
import type { ShelfBook } from '../../db/database'
import { Cover } from '../../ui/Cover'
import { IconButton } from '../../ui/controls/Button'
import './bookCoverTile.css'

interface BookCoverTileProps {
  book: ShelfBook
  /** The book is being opened. */
  isActivating: boolean
  onClick: () => void
  onDetail: () => void
  onDelete: () => void
}

export function BookCoverTile({
  book: { title, cover },
  isActivating,
  onClick,
  onDetail,
  onDelete,
}: BookCoverTileProps) {
  // The two action buttons are labelled alike on every tile. Pointing their description at the
  // cover button, whose label is the title, tells screen reader users which book they act on.
  const openId = useId()
  return (
    <div className="book-tile">
      <button
        id={openId}
        type="button"
        className="book-tile-open"
        aria-label={title}
        data-activating={isActivating ? '' : undefined}
        onClick={onClick}
        onContextMenu={(event) => event.preventDefault()}
      >
        <Cover title={title} src={cover} />
      </button>
      <span className="book-tile-actions">
        <IconButton icon="info" label="详情" aria-describedby={openId} onClick={onDetail} />
        <IconButton icon="trash" label="删除" aria-describedby={openId} onClick={onDelete} />
      </span>
    </div>
  )
}
