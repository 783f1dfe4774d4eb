import type { Table } from 'dexie'
import { createQueueOfAllTabs } from '../../utils/async'
import { TXT_RULE_VERSION } from '../../utils/txt/ruleVersion'
import { type Book, bookFormatOf, db, shelfBookOf } from '../schema'
import { copyStoredBytes } from '../storedBytes'

export type BookImportMetadata = Pick<Book, 'title' | 'author' | 'coverUrl'> &
  Partial<Pick<Book, 'coverThumbnail' | 'format' | 'encoding'>>

/**
 * Runs what adds books unless they are there: imports, texts of PDFs and restores. Side by side, the
 * same book could pass the duplicate check twice.
 */
export const inBookQueue = createQueueOfAllTabs('book imports')

/** Stores an imported book with its place on the shelf. */
export async function saveEpub(file: File, meta: BookImportMetadata): Promise<number> {
  const { title, author, coverUrl, coverThumbnail = '', format = 'epub', encoding } = meta
  const book = {
    title,
    author,
    coverUrl,
    coverThumbnail,
    filename: file.name,
    // A copy, since the chosen file may change or go away.
    data: new Blob([await file.arrayBuffer()]),
    size: file.size,
    addedAt: Date.now(),
    format,
    ...(encoding !== undefined && { encoding }),
    ...(format === 'txt' && { txtRuleVersion: TXT_RULE_VERSION }),
  }
  return db.transaction('rw', db.books, db.bookShelf, async () => {
    const id = await db.books.add(book)
    await db.bookShelf.put(shelfBookOf({ ...book, id })!)
    return id
  })
}

export function getBook(id: number): Promise<Book | undefined> {
  return db.books.get(id)
}

export async function findBookByTitleAuthor(
  title: string,
  author: string,
  format?: Book['format'],
): Promise<Book | null> {
  const wanted = author.toLowerCase()
  const book = await db.books
    .where('title')
    .equals(title)
    .filter((other) => other.author.toLowerCase() === wanted)
    .filter((other) => !format || bookFormatOf(other) === format)
    .first()
  return book ?? null
}

/**
 * Writes what belongs to a book, in one transaction over the tables. Fails for a book without an
 * entry: another tab may delete for good what this one reads on, and nobody could reach the records.
 */
export function writeForBook<Result>(
  bookId: number,
  tables: Pick<Table, 'name'>[],
  write: () => Promise<Result>,
): Promise<Result> {
  const names = [db.books, ...tables].map(({ name }) => name)
  return db.transaction('rw', names, async () => {
    const exists = await db.books.where(':id').equals(bookId).count()
    if (!exists) throw new Error(`Book ${bookId} was deleted`)
    return write()
  })
}

/** A book's file, to be written again with any change of the book's record. */
export async function copyBookFile(id: number): Promise<Pick<Book, 'data'> | undefined> {
  const book = await db.books.get(id)
  return book && { data: await copyStoredBytes(book.data) }
}
