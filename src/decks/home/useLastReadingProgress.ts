import { db, getShelfBooks, type ShelfBook } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'

export interface LastReadingProgress {
  book: ShelfBook
  /** From 0 to 1. */
  percentage: number
}

/** The shelf book that was read last; null when there is none, undefined until that is known. */
export function useLastReadingProgress(enabled: boolean): LastReadingProgress | null | undefined {
  return useLiveStoreQuery(
    async () => (enabled ? readLastProgress() : undefined),
    [enabled],
    undefined,
  )
}

async function readLastProgress(): Promise<LastReadingProgress | null> {
  const [books, records] = await Promise.all([getShelfBooks(), db.epubProgress.toArray()])
  for (const { bookId, percentage } of records.sort((a, b) => b.updatedAt - a.updatedAt)) {
    const book = books.find(({ id }) => id === bookId)
    if (book) return { book, percentage }
  }
  return null
}
