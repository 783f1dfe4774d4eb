import { ByteBudgetLruCache } from '../../utils/byteBudgetLruCache'
import { createEmitter } from '../../utils/store'
import type { Book } from '../schema'

/** A book as the reading screen opened it. */
export interface CachedBook {
  meta: Omit<Book, 'data'>
  data: ArrayBuffer
}

/** A reader frame that waits, hidden, for its book to be opened again. */
export interface ParkedReader {
  iframe: HTMLIFrameElement
  /** The book's table of contents as the frame told it. */
  toc: unknown[] | null
  /** The place that it shows. */
  cfi?: string
}

const BUDGET = 60 * 1024 * 1024

const bookDataCache = new ByteBudgetLruCache<number, CachedBook>(
  BUDGET,
  ({ data }) => data.byteLength,
)

const addressSizes = new Map<string, number>()
const bookUrlCache = new ByteBudgetLruCache<number, string>(
  BUDGET,
  (address) => addressSizes.get(address) ?? 0,
  (_, address) => {
    URL.revokeObjectURL(address)
    addressSizes.delete(address)
  },
)

const readerIframeCache = new Map<number, ParkedReader>()

const drops = createEmitter<[bookId: number]>()

export function getBookDataCache(bookId: number): CachedBook | undefined {
  return bookDataCache.get(bookId)
}

export function putBookDataCache(bookId: number, book: CachedBook): void {
  bookDataCache.set(bookId, book)
}

export function getBookObjectUrl(bookId: number): string | undefined {
  return bookUrlCache.get(bookId)
}

/** Hands an object address over to the cache, which revokes it when its place is needed. */
export function putBookObjectUrl(bookId: number, address: string, bytes: number): void {
  // A value that is merely replaced would never be revoked, and the whole book stay in memory.
  if (bookUrlCache.get(bookId) !== address) bookUrlCache.delete(bookId)
  addressSizes.set(address, bytes)
  bookUrlCache.set(bookId, address)
}

export function getReaderIframe(bookId: number): ParkedReader | undefined {
  return readerIframeCache.get(bookId)
}

export function putReaderIframe(bookId: number, reader: ParkedReader): void {
  readerIframeCache.set(bookId, reader)
}

export function deleteReaderIframe(bookId: number): void {
  readerIframeCache.delete(bookId)
}

/** Ends all parked readers but one. */
export function evictReaderIframesExcept(bookId: number): void {
  for (const [id, { iframe }] of readerIframeCache) {
    if (id === bookId) continue
    iframe.remove()
    readerIframeCache.delete(id)
  }
}

/** Forgets everything made from a book's file, which was replaced or deleted. */
export function dropBookCaches(bookId: number): void {
  bookDataCache.delete(bookId)
  bookUrlCache.delete(bookId)
  readerIframeCache.get(bookId)?.iframe.remove()
  readerIframeCache.delete(bookId)
  drops.emit(bookId)
}

/** Tells whoever keeps something else made from a book's file when to forget it. */
export function onBookCachesDropped(listener: (bookId: number) => void): () => void {
  return drops.subscribe(listener)
}
