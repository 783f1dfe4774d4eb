import Dexie from 'dexie'
import { clearPageCounts, openPageCountCache } from '../../../engine/src/view/pageCountCache'

/** The name under which the reader page keeps a book's page counts; titles are not unique. */
export function pageCountKey(bookId: number): string {
  return `book:${bookId}`
}

/** Page counts live in a database of their own, which no transaction of a caller may wait for. */
export function forgetPageCounts(bookId: number): Promise<void> {
  return Dexie.ignoreTransaction(async () => {
    const cache = await openPageCountCache()
    try {
      await clearPageCounts(cache, pageCountKey(bookId))
    } finally {
      cache.close()
    }
  })
}
