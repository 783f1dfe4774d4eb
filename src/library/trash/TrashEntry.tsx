/*
 * Shows one trashed book with the state of its file, the time it has left and two actions. It
 * changes nothing itself: both buttons call back to the owner, which decides whether to ask first.
 */
import { useId } from 'react'
import type { Book } from '../../db/database'
import { Cover } from '../../ui/Cover'
import { Button } from '../../ui/controls/Button'
import { formatTrashSize, trashRemainingLabel } from './trashFigures'

interface TrashEntryProps {
  book: Book
  /**
   * At 0 the entry says nothing about the time left.
   */
  retentionDays: number
  onRestore: () => void
  onPurge: () => void
}

export function TrashEntry({ book, retentionDays, onRestore, onPurge }: TrashEntryProps) {
  // The buttons read the same in every row, so they point to this heading to tell screen readers
  // which book they act on.
  const titleId = useId()
  // `||` also skips an empty thumbnail string, where `??` would keep it. A missing `deletedAt`
  // counts as time 0, the start of 1970.
  return (
    <li className="row trash-entry">
      <Cover
        title={book.title}
        src={book.coverThumbnail || book.coverUrl}
        small
        className="trash-cover"
      />
      <div className="row-main">
        <h2 id={titleId} className="trash-title one-line" lang="en">
          {book.title}
        </h2>
        <p className="row-sub">{book.author || '未知作者'}</p>
        <p className="t-small muted num">
          {book.fileDropped ? (
            <span className="trash-dropped">无源文件 · 恢复需选回该 EPUB</span>
          ) : (
            `源文件 ${formatTrashSize(book.size)}`
          )}
          {retentionDays > 0 && ` · ${trashRemainingLabel(book.deletedAt ?? 0, retentionDays)}`}
        </p>
        <div className="trash-actions">
          <Button small aria-describedby={titleId} onClick={onRestore}>
            恢复
          </Button>
          <Button
            small
            variant="plain"
            className="trash-purge"
            aria-describedby={titleId}
            onClick={onPurge}
          >
            彻底删除
          </Button>
        </div>
      </div>
    </li>
  )
}
