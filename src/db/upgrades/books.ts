/*
 * Upgrades stored books and builds their shelf entries, all within the transaction passed in. The
 * steps that change books hand a function to a shared loop; it returns the fields to write, or
 * undefined for a book that needs nothing, so books already converted are not written again.
 * Opening times are set only on shelf entries that exist, so the shelf must be filled before them.
 */
import type { Transaction } from 'dexie'
import { type Book, type EpubProgress, type ShelfBook, shelfBookOf } from '../records'

export function wrapBytes(transaction: Transaction): Promise<void> {
  return changeBooks(transaction, ({ data }) =>
    data instanceof ArrayBuffer ? { data: new Blob([data]) } : undefined,
  )
}

export function nameFormats(transaction: Transaction): Promise<void> {
  return changeBooks(transaction, ({ format }) => (format ? undefined : { format: 'epub' }))
}

export function nameFoldStyles(transaction: Transaction): Promise<void> {
  return changeBooks(transaction, ({ format, txtFoldStyle }) =>
    format === 'txt' && !txtFoldStyle ? { txtFoldStyle: 'auto' } : undefined,
  )
}

export async function fillShelf(transaction: Transaction): Promise<void> {
  const shelf: ShelfBook[] = []
  // The cursor passes over the books one by one, and only the shelf entries are held until the
  // single write below. A book for which no entry is made stays off the shelf.
  await transaction.table<Book, number>('books').each((book) => {
    const entry = shelfBookOf(book)
    if (entry) shelf.push(entry)
  })
  await transaction.table<ShelfBook, number>('bookShelf').bulkPut(shelf)
}

/** The shelf sorts by the last opening. For these books only the reading progress tells it. */
export async function fillOpeningTimes(transaction: Transaction): Promise<void> {
  const lastRead = new Map<number, number>()
  await transaction.table<EpubProgress, number>('epubProgress').each(({ bookId, updatedAt }) => {
    if (typeof bookId !== 'number' || typeof updatedAt !== 'number') return
    // A book may have several progress records, and the latest time wins whatever their order: 500
    // followed by 300 stays 500.
    lastRead.set(bookId, Math.max(updatedAt, lastRead.get(bookId) ?? updatedAt))
  })
  // Entries without a recorded time, or with a time of 0, stay as they are.
  await transaction
    .table<ShelfBook, number>('bookShelf')
    .filter(({ id }) => Boolean(lastRead.get(id)))
    .modify((entry) => {
      entry.lastOpenedAt = lastRead.get(entry.id)
    })
}

/** One book at a time: a shelf of whole book files would not fit into memory. */
async function changeBooks(
  transaction: Transaction,
  changesOf: (book: Book) => Partial<Book> | undefined,
): Promise<void> {
  const table = transaction.table<Book, number>('books')
  for (const id of await table.toCollection().primaryKeys()) {
    const book = await table.get(id)
    const changes = book && changesOf(book)
    if (changes) await table.update(id, changes)
  }
}
