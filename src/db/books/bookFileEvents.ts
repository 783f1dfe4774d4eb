import { createEmitter } from '../../utils/store'

const drops = createEmitter<[bookId: number]>()

/** Asks everybody to forget what was made from a book's file, which was replaced or deleted. */
export function dropBookCaches(bookId: number): void {
  drops.emit(bookId)
}

export function onBookCachesDropped(listener: (bookId: number) => void): () => void {
  return drops.subscribe(listener)
}
