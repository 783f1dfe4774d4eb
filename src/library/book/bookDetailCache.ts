/*
 * Gathers the three records that a book's page is built from and keeps them in a small prefetch
 * cache keyed by book id. Loading and stamping use the same query, and the stamp condenses the
 * result into a string that changes with the listed fields.
 */
import { type Book, type BookAnalysis, db, type EpubProgress } from '../../db/database'
import { createKeyedPrefetchCache } from '../../platform/prefetch/keyedPrefetchCache'

/**
 * Each field is undefined when the database has no such record.
 */
export interface BookDetailData {
  book?: Book
  analysis?: BookAnalysis
  progress?: EpubProgress
}

/** Lets a second visit of a book's page start with the records of the first. */
export const bookDetailCache = createKeyedPrefetchCache<number, BookDetailData>({
  name: 'bookDetail',
  keyOf: String,
  stampOf: async (bookId) => bookDetailStamp(await loadBookDetail(bookId)),
  load: loadBookDetail,
  ttlMs: 60_000,
  maxSlots: 2,
})

async function loadBookDetail(bookId: number): Promise<BookDetailData> {
  const [book, analysis, progress] = await Promise.all([
    db.books.get(bookId),
    db.bookAnalysis.get(bookId),
    db.epubProgress.get(bookId),
  ])
  return { book, analysis, progress }
}

/**
 * A change in a field that is not listed here leaves the stamp as it was, so a field whose changes
 * matter to the page belongs in one of the lists. Missing records give empty places: without a
 * progress record the stamp ends in "|,,".
 */
function bookDetailStamp({ book, analysis, progress }: BookDetailData): string {
  return [
    [book?.id, book?.deletedAt, book?.txtFoldStyle, book?.size, book?.fileDropped],
    [analysis?.uniqueLemmaCount, analysis?.analyzerVersion, analysis?.analyzedAt],
    [progress?.percentage, progress?.bookTotalPages, progress?.updatedAt],
  ].join('|')
}
