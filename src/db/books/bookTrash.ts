import { DAY_MS } from '../../utils/time/days'
import { type Book, db, isRetired, type StoredBytes } from '../schema'
import { getTrashRetentionDays } from '../settings'
import { keepDeletedReading } from '../study/deletedStudy'
import { deleteStagedWords } from '../words/stagedWordDeletion'
import { dropBookCaches } from './bookFileEvents'
import { syncShelfEntry } from './bookShelf'
import { copyBookFile } from './books'
import { readingMsByDay } from './readingTime'

export function isTrashed({ deletedAt }: Pick<Book, 'deletedAt'>): boolean {
  return (deletedAt ?? 0) > 0
}

/** Moves a book to the trash; its file can be dropped to make room, its notes stay. */
export async function trashBook(
  id: number,
  { dropFile = false }: { dropFile?: boolean } = {},
): Promise<void> {
  await db.transaction('rw', db.books, db.bookShelf, async () => {
    const file = dropFile ? { data: new Blob([]), fileDropped: true } : await copyBookFile(id)
    await db.books.update(id, { deletedAt: Date.now(), ...file })
    await syncShelfEntry(id)
  })
}

export function getTrashedBooks(): Promise<Book[]> {
  return trashedBooks().reverse().toArray()
}

export function countTrashed(): Promise<number> {
  return trashedBooks().count()
}

/** Puts a trashed or retired book back on the shelf; one whose file was dropped needs the file again. */
export async function restoreBook(id: number, bytes?: StoredBytes): Promise<void> {
  const data = bytes && new Blob([bytes])
  await db.transaction('rw', db.books, db.bookShelf, db.bookAnalysis, async () => {
    const book = await db.books.get(id)
    if (!book) throw new Error('书籍不存在')
    if (book.fileDropped && !data) {
      throw new Error('该条目已删除源文件，恢复需要重新选择 EPUB 文件')
    }
    const file = data ? { data, size: data.size } : await copyBookFile(id)
    await db.books.update(id, {
      deletedAt: 0,
      fileDropped: false,
      // For the user it is a new book, which the shelf shows first.
      ...(isRetired(book) && { addedAt: Date.now() }),
      ...file,
    })
    // Another edition: its words must be counted anew, or a reading plan would divide the old text.
    if (data && data.size !== book.size) await db.bookAnalysis.delete(id)
    await syncShelfEntry(id)
  })
  if (data) dropBookCaches(id)
}

/**
 * Deletes a book with everything that belongs to it. Cards made from its words stay, and so do the days
 * on which it was read.
 */
export async function purgeBook(id: number): Promise<void> {
  dropBookCaches(id)
  const keyedByBook = [db.books, db.bookShelf, db.epubProgress, db.bookReadingPlan]
  const ofBook = [
    db.epubHighlights,
    db.epubBookmarks,
    db.wordLookups,
    db.readingExposure,
    db.readingExposureUnits,
    db.readingSessions,
    db.readingHourly,
  ]
  const wordTables = [db.stagedWords, db.wordLinkItems, db.wordNoteItems]
  await db.transaction('rw', [...keyedByBook, ...ofBook, ...wordTables, db.settings], async () => {
    const sessions = await db.readingSessions.where('bookId').equals(id).toArray()
    await keepDeletedReading(readingMsByDay(sessions))
    await Promise.all(keyedByBook.map((table) => table.delete(id)))
    await Promise.all(ofBook.map((table) => table.where('bookId').equals(id).delete()))
    await deleteStagedWords(await db.stagedWords.where('bookId').equals(id).primaryKeys())
  })
  // Mere caches, so these may fail. They go last, since an analysis can be stored until the book is gone.
  await db.bookAnalysis.delete(id).catch(() => {})
  await db.pageCache.delete(String(id)).catch(() => {})
}

export { purgeBook as deleteBook }

export async function purgeBooks(ids: readonly number[]): Promise<void> {
  for (const id of ids) await purgeBook(id)
}

/** Deletes a book's file and what only serves reading on; what the user has from the book stays. */
export async function retireBook(id: number): Promise<void> {
  dropBookCaches(id)
  const keyedByBook = [db.epubProgress, db.bookReadingPlan, db.bookAnalysis]
  const tables = [db.books, db.bookShelf, db.pageCache, ...keyedByBook]
  await db.transaction('rw', tables, async () => {
    await db.books.update(id, {
      data: new Blob([]),
      fileDropped: true,
      deletedAt: undefined,
      ttsPosition: undefined,
    })
    await syncShelfEntry(id)
    await Promise.all(keyedByBook.map((table) => table.delete(id)))
    await db.pageCache.delete(String(id))
  })
}

/** Deletes all books in the trash and returns their number. */
export function emptyTrash(): Promise<number> {
  return removeFound(() => trashedBooks().primaryKeys(), purgeBook)
}

/** Retires the books that have been in the trash for too long and returns their number. */
export async function runTrashRetention(now = Date.now()): Promise<number> {
  const days = await getTrashRetentionDays()
  if (!days) return 0
  const cutoff = now - days * DAY_MS
  const findIds = () => db.books.where('deletedAt').between(0, cutoff, false, false).primaryKeys()
  return removeFound(findIds, retireBook)
}

/** Each book is looked for again at its turn: the user may have restored it meanwhile. */
async function removeFound(
  findIds: () => Promise<number[]>,
  remove: (id: number) => Promise<void>,
): Promise<number> {
  let removed = 0
  for (const id of await findIds()) {
    await db.transaction('rw', db.tables, async () => {
      if (!(await findIds()).includes(id)) return
      await remove(id)
      removed += 1
    })
  }
  return removed
}

function trashedBooks() {
  return db.books.where('deletedAt').above(0)
}
