import { UNKNOWN_TITLE } from '../../db/books/bookFiles'
import {
  type Book,
  type BookFormat,
  type BookImportMetadata,
  db,
  findBookByTitleAuthor,
  inBookQueue,
  isRetired,
  isTrashed,
  restoreBook,
  saveEpub,
} from '../../db/database'
import { readBookImportMetadata } from './epubImport'
import { type Rereading, rereadText } from './rereadText'

type ImportOutcome =
  | { kind: 'saved'; bookId: number }
  /** `book` is the stored duplicate as it was found. */
  | { kind: 'restored' | 'inTrash'; bookId: number; book: Book }
  | { kind: 'inShelf'; bookId: number; book: Book; text: Rereading }

interface ImportOptions {
  /**
   * What happens to a duplicate in the trash. "restore" uses the new file only when the old one
   * was dropped, "replace" always.
   */
  trashed?: 'leave' | 'restore' | 'replace'
  /** Changes what was read from the file, before duplicates are looked for. */
  amend?: (metadata: BookImportMetadata) => BookImportMetadata | Promise<BookImportMetadata>
}

/** The one way into the library: reads a book file and stores it unless it is there already. */
export function importBook(
  file: File,
  format: BookFormat,
  { trashed = 'leave', amend }: ImportOptions = {},
): Promise<ImportOutcome> {
  return inBookQueue(async () => {
    const read = await readBookImportMetadata(format, file.name, file)
    const metadata = amend ? await amend(read) : read
    const book = await findDuplicate(file, metadata)
    if (!book) return { kind: 'saved', bookId: await saveEpub(file, metadata) }
    if (isRetired(book)) {
      await restoreWithFile(book.id, file)
      return { kind: 'saved', bookId: book.id }
    }
    const found = { bookId: book.id, book }
    if (!isTrashed(book)) return { kind: 'inShelf', ...found, text: await rereadText(book.id) }
    if (trashed === 'leave') return { kind: 'inTrash', ...found }
    await restoreWithFile(book.id, book.fileDropped || trashed === 'replace' ? file : undefined)
    return { kind: 'restored', ...found }
  })
}

/** Stores a copy of the file's bytes, since a chosen file may change or go away. */
export async function restoreWithFile(bookId: number, file: File | undefined): Promise<void> {
  await restoreBook(bookId, await file?.arrayBuffer())
  await rereadText(bookId)
}

export function isSameFile(book: Pick<Book, 'filename' | 'size'>, file: File): boolean {
  return book.filename === file.name && book.size === file.size
}

async function findDuplicate(file: File, { title, author, format }: BookImportMetadata) {
  if (title !== UNKNOWN_TITLE) return findBookByTitleAuthor(title, author, format)
  // All untitled books share one title, so only their files tell them apart.
  return db.books
    .where({ title })
    .filter((book) => isSameFile(book, file))
    .first()
}
