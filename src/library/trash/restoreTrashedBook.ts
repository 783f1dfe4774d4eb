import {
  BOOK_FILE_EXTENSIONS,
  bookFormatFromFileName,
  UNKNOWN_TITLE,
} from '../../db/books/bookFiles'
import { type Book, type BookFormat, bookFormatOf } from '../../db/database'
import { fileInputAccept } from '../../ui/controls/useFilePicker'
import { readBookImportMetadata } from '../import/epubImport'
import { isSameFile, restoreWithFile } from '../import/importBook'

type RestoreOutcome = 'restored' | 'mismatch' | 'cancelled' | 'failed'

type Named = Pick<Book, 'title' | 'author'>

/** What the user is told of the outcomes that need a word wherever a book is restored. */
export const RESTORE_FAILURE_TEXTS: Partial<Record<RestoreOutcome, string>> = {
  mismatch: '选中的文件与这本书不匹配，已取消',
  failed: '恢复失败，请重试',
}

const ACCEPTED_FILES: Record<BookFormat, string> = {
  epub: '.epub,application/epub+zip',
  txt: '.txt,text/plain',
  mobi: BOOK_FILE_EXTENSIONS.filter((end) => bookFormatFromFileName(end) === 'mobi').join(','),
}

/** Asks for the book's file when that was dropped. Never rejects. */
export async function restoreTrashedBook(book: Book): Promise<RestoreOutcome> {
  try {
    let file: File | undefined
    if (book.fileDropped) {
      file = await pickRestoreFile(bookFormatOf(book))
      if (!file) return 'cancelled'
      if (!(await isFileOfBook(file, book))) return 'mismatch'
    }
    await restoreWithFile(book.id, file)
    return 'restored'
  } catch (error) {
    console.error('Failed to restore book:', error)
    return 'failed'
  }
}

async function isFileOfBook(file: File, book: Book): Promise<boolean> {
  const metadata = await readBookImportMetadata(bookFormatOf(book), file.name, file)
  // A download is stored under the catalog's title, which its file need not have.
  if (isSameFile(book, file)) return true
  // All untitled books share one title; the size still knows a file that was renamed.
  if (book.title === UNKNOWN_TITLE && book.size !== file.size) return false
  return isSameTitleAndAuthor(book, metadata)
}

function isSameTitleAndAuthor(a: Named, b: Named): boolean {
  const fold = (text: string) => text.trim().toLowerCase()
  return fold(a.title) === fold(b.title) && fold(a.author) === fold(b.author)
}

function pickRestoreFile(format: BookFormat): Promise<File | undefined> {
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    accept: fileInputAccept(ACCEPTED_FILES[format]),
    hidden: true,
  })
  document.body.append(input)
  return new Promise((resolve) => {
    const settle = () => {
      resolve(input.files?.[0])
      input.remove()
    }
    input.addEventListener('change', settle)
    input.addEventListener('cancel', settle)
    input.click()
  })
}
