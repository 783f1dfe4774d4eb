/*
 * Stores the reading position, highlights and bookmarks of books. Whatever adds or puts a record
 * runs through writeForBook, which looks for the book in the same transaction and rejects if it is
 * gone. Changes and deletions by a record's own id go straight to the table, as do the reads.
 */
import { db, type EpubBookmark, type EpubHighlight, type EpubProgress } from '../schema'
import { writeForBook } from './books'

/** What the user has marked in a book or kept from it, each record at its place in the text. */
export const MARK_TABLES = [db.epubHighlights, db.epubBookmarks, db.stagedWords]

/**
 * Staged words count as well, so a book with one saved word and no highlight has marks.
 */
export async function hasUserMarks(bookId: number): Promise<boolean> {
  const counts = MARK_TABLES.map((table) => table.where({ bookId }).count())
  return (await Promise.all(counts)).some(Boolean)
}

/** Stores where a book was left; where listening stopped stays. */
export async function saveEpubProgress(
  bookId: number,
  location: Omit<EpubProgress, 'bookId' | 'updatedAt'>,
): Promise<void> {
  const { cfi, percentage, chapterTitle, bookCurrentPage, bookTotalPages } = location
  const { fraction, scrollTop } = location
  await writeForBook(bookId, [db.epubProgress], async () => {
    // The put replaces the whole record, so the listening position has to be carried over from the
    // former one. Both happen in one transaction, so no other write can slip in between.
    const former = await db.epubProgress.get(bookId)
    await db.epubProgress.put({
      bookId,
      cfi,
      percentage,
      chapterTitle,
      bookCurrentPage,
      bookTotalPages,
      fraction,
      scrollTop,
      ttsPosition: former?.ttsPosition,
      updatedAt: Date.now(),
    })
  })
}

export async function getEpubProgress(bookId: number): Promise<EpubProgress | null> {
  return (await db.epubProgress.get(bookId)) ?? null
}

export function addHighlight(highlight: Omit<EpubHighlight, 'id' | 'createdAt'>): Promise<number> {
  return writeForBook(highlight.bookId, [db.epubHighlights], () =>
    db.epubHighlights.add({ ...highlight, createdAt: Date.now() }),
  )
}

export async function removeHighlight(id: number): Promise<void> {
  await db.epubHighlights.delete(id)
}

/**
 * Sorted by creation, oldest first, not by place in the text.
 */
export function getHighlights(bookId: number): Promise<EpubHighlight[]> {
  return db.epubHighlights.where('bookId').equals(bookId).sortBy('createdAt')
}

/**
 * An id that no longer exists changes nothing, so a removed highlight does not come back.
 */
export async function updateHighlightColor(id: number, color: string): Promise<void> {
  await db.epubHighlights.update(id, { color })
}

export function addEpubBookmark(bookmark: Omit<EpubBookmark, 'id' | 'createdAt'>): Promise<number> {
  return writeForBook(bookmark.bookId, [db.epubBookmarks], () =>
    db.epubBookmarks.add({ ...bookmark, createdAt: Date.now() }),
  )
}

export async function deleteEpubBookmark(id: number): Promise<void> {
  await db.epubBookmarks.delete(id)
}

export function getEpubBookmarks(bookId: number): Promise<EpubBookmark[]> {
  return db.epubBookmarks.where('bookId').equals(bookId).toArray()
}

/** Brings a deleted bookmark back as it was. */
export async function restoreEpubBookmark(bookmark: EpubBookmark): Promise<void> {
  // Put keeps the old id and creation time, where adding through addEpubBookmark would stamp a new
  // time.
  await writeForBook(bookmark.bookId, [db.epubBookmarks], () => db.epubBookmarks.put(bookmark))
}
