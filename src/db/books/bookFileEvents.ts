import { createEmitter } from '../../utils/store'
import { forgetPageCounts } from './pageCounts'

const drops = createEmitter<[bookId: number]>()

/** Drops every cache that was made from a book's file, which was replaced or deleted. */
export function dropBookCaches(bookId: number): void {
  drops.emit(bookId)
  // Stored for good, so they must go also when the reader's code is not loaded to listen.
  forgetPageCounts(bookId).catch(() => {})
}

export function onBookCachesDropped(listener: (bookId: number) => void): () => void {
  return drops.subscribe(listener)
}
