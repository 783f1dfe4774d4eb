/*
 * Sorts incoming files by the format of their name: a PDF goes to the caller's importPdf, the
 * others to importBook. The outcome becomes a passing text or, for a book in the trash, a
 * collision that waits for the user to confirm or cancel. Picked files and those handed over by
 * onBookFile take the same path through importBookFile.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { BOOK_FILE_EXTENSIONS, bookFormatFromFileName } from '../../db/books/bookFiles'
import type { Book, BookFormat } from '../../db/database'
import { clearPendingBook, onBookFile } from '../../platform/incomingFiles/fileBus'
import { importBook, restoreWithFile } from '../import/importBook'
import { importErrorMessage } from '../import/importErrors'
import type { Rereading } from '../import/rereadText'

/** A chosen file whose book lies in the trash. */
interface TrashCollision {
  book: Book
  file: File
}

/** By what became of the text of a book that is on the shelf already. */
const SHELF_NOTICES: Record<Rereading, string> = {
  unchanged: '未重复导入',
  reread: '文字已重新识别',
  marked: '因有标注或摘录，文字保持原样',
}

const ERROR_MS = 5000
const NOTICE_MS = 3000

/** Takes in the files that the user picks on the shelf or opens with the app. */
export function useShelfImport(importPdf: (file: File) => void) {
  // A count and not a flag, because imports can overlap: when the first of two ends, 1 is left and
  // isImporting stays true.
  const [runningImports, setRunningImports] = useState(0)
  const [importError, setImportError] = useFleetingText(ERROR_MS)
  const [importNotice, setImportNotice] = useFleetingText(NOTICE_MS)
  const [savedStatus, setSavedStatus] = useFleetingText(NOTICE_MS)
  const [importTrashCollision, setCollision] = useState<TrashCollision>()

  function importBookFile(file: File): void {
    const format = bookFormatFromFileName(file.name)
    if (!format) {
      setImportError(`仅支持 ${BOOK_FILE_EXTENSIONS.join(' / ')} 文件`)
      return
    }
    setImportError(undefined)
    setImportNotice(undefined)
    if (format === 'pdf') importPdf(file)
    else storeBook(file, format)
  }

  async function storeBook(file: File, format: BookFormat): Promise<void> {
    setRunningImports((count) => count + 1)
    try {
      const outcome = await importBook(file, format)
      if (outcome.kind === 'saved') setSavedStatus('已加入书架')
      // The file is kept beside the book, since the restore needs it if the stored one was
      // dropped.
      if (outcome.kind === 'inTrash') setCollision({ book: outcome.book, file })
      if (outcome.kind === 'inShelf') {
        setImportNotice(`《${outcome.book.title}》已在书架中，${SHELF_NOTICES[outcome.text]}`)
      }
    } catch (error) {
      setImportError(importErrorMessage(error))
    } finally {
      // Runs after failures too; otherwise the spinner would never stop.
      setRunningImports((count) => count - 1)
    }
  }

  async function handleConfirmTrashRestore({ book, file }: TrashCollision): Promise<void> {
    // Closes the question before the restore runs, so a failure shows as an error text and the
    // collision is gone.
    setCollision(undefined)
    try {
      await restoreWithFile(book.id, book.fileDropped ? file : undefined)
      setImportNotice(`《${book.title}》已恢复到书架`)
    } catch (error) {
      setImportError(importErrorMessage(error, '恢复失败，请重试'))
    }
  }

  // The listener below is registered once, yet through the effect event it calls the importPdf of
  // the latest render.
  const takeHandedOver = useEffectEvent((file: File, name: string) => {
    clearPendingBook()
    // The format is read from file.name, which can't be changed on an existing File, so a
    // differing name needs a new File around the same content.
    importBookFile(file.name === name ? file : new File([file], name, { type: file.type }))
  })
  useEffect(() => onBookFile((file, name) => takeHandedOver(file, name)), [])

  return {
    isImporting: runningImports > 0,
    /** For those who don't see the spinner and then the new cover. */
    importStatus: runningImports > 0 ? '正在导入' : savedStatus,
    importError,
    setImportError,
    importNotice,
    importBookFile,
    importTrashCollision,
    handleConfirmTrashRestore,
    handleCancelTrashRestore: () => setCollision(undefined),
  }
}

/** A text that clears itself; another text starts the time anew. */
function useFleetingText(lifeMs: number) {
  const [text, setText] = useState<string>()
  // Setting the text that is already shown changes no state, so its time runs on.
  useEffect(() => {
    if (!text) return
    const timer = setTimeout(() => setText(undefined), lifeMs)
    return () => clearTimeout(timer)
  }, [text, lifeMs])
  return [text, setText] as const
}
