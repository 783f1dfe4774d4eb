import type { EpubProgress, ShelfBook } from '../../db/database'

export type ShelfProgress = Pick<EpubProgress, 'percentage' | 'chapterTitle' | 'updatedAt'>
export type ProgressMap = ReadonlyMap<number, ShelfProgress>

export interface RecentBook {
  book: ShelfBook
  progress: ShelfProgress
}

export type ReadingFilter = 'all' | 'reading' | 'finished'

/** The last pages of a book are seldom its text. */
const FINISHED_PERCENTAGE = 0.98

/** The books of a tab, the last opened first. A book without progress is only under "all". */
export function booksOfTab(
  books: ShelfBook[],
  progressMap: ProgressMap,
  filter: ReadingFilter,
): ShelfBook[] {
  return books
    .filter(({ id }) => filter === 'all' || filter === readingStateOf(progressMap.get(id)))
    .sort((a, b) => (b.lastOpenedAt ?? 0) - (a.lastOpenedAt ?? 0) || b.addedAt - a.addedAt)
}

export function findRecentBook(
  books: ShelfBook[],
  progressMap: ProgressMap,
): RecentBook | undefined {
  let recent: RecentBook | undefined
  for (const book of books) {
    const progress = progressMap.get(book.id)
    if (progress && (!recent || progress.updatedAt > recent.progress.updatedAt)) {
      recent = { book, progress }
    }
  }
  return recent
}

function readingStateOf(progress: ShelfProgress | undefined): ReadingFilter | undefined {
  return progress && (progress.percentage >= FINISHED_PERCENTAGE ? 'finished' : 'reading')
}
