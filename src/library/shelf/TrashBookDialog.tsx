/*
 * Asks the user to confirm moving one book to the trash, with a choice to drop its source file
 * too. Confirming closes the dialog first and then calls trashBook with that choice, so a failure
 * reaches the console and not the user.
 */
import { useState } from 'react'
import { type ShelfBook, trashBook } from '../../db/database'
import { Checkbox } from '../../ui/controls/Checkbox'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'

export function TrashBookDialog({ book, onClose }: { book: ShelfBook; onClose: () => void }) {
  // Starts unchecked: the source file goes along only if the user asks for it.
  const [dropFile, setDropFile] = useState(false)

  function moveToTrash() {
    onClose()
    trashBook(book.id, { dropFile }).catch((error) => console.error('Failed to trash book:', error))
  }

  return (
    <ConfirmDialog
      open
      title="移入回收站"
      message={`将《${book.title}》移入回收站。笔记与阅读进度会保留，可在「设置 › 回收站」恢复。`}
      confirmLabel="移入回收站"
      onConfirm={moveToTrash}
      onCancel={onClose}
    >
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is its control */}
      <label className="shelf-drop-file">
        <Checkbox checked={dropFile} onChange={() => setDropFile(!dropFile)} />
        <span>
          同时删除源文件
          <small>
            {dropFile
              ? '源文件删除后，恢复时需重新选择该 EPUB 文件'
              : '节省空间；之后恢复需重新选择该 EPUB 文件'}
          </small>
        </span>
      </label>
    </ConfirmDialog>
  )
}
