import { onBookCachesDropped } from '../../db/books/bookFileEvents'
import { onBackupRestored } from '../../db/restoreEvent'
import type { Book } from '../../db/schema'
import { ByteBudgetLruCache } from '../../utils/byteBudgetLruCache'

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

const urlSizes = new Map<string, number>()
const bookUrlCache = new ByteBudgetLruCache<number, string>(
  BUDGET,
  (url) => urlSizes.get(url) ?? 0,
  (_, url) => {
    URL.revokeObjectURL(url)
    urlSizes.delete(url)
  },
)

const readerIframeCache = new Map<number, ParkedReader>()

export function getBookDataCache(bookId: number): CachedBook | undefined {
  return bookDataCache.get(bookId)
}

export function putBookDataCache(bookId: number, book: CachedBook): void {
  bookDataCache.set(bookId, book)
}

export function getBookObjectUrl(bookId: number): string | undefined {
  return bookUrlCache.get(bookId)
}

/** Stores an object URL in the cache, which revokes it on eviction. */
export function putBookObjectUrl(bookId: number, url: string, bytes: number): void {
  // A value that is merely replaced would never be revoked, and the whole book stay in memory.
  if (bookUrlCache.get(bookId) !== url) bookUrlCache.delete(bookId)
  urlSizes.set(url, bytes)
  bookUrlCache.set(bookId, url)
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

onBookCachesDropped(dropBook)

// A parked reader would go on showing its old place and highlights.
onBackupRestored(() => {
  for (const bookId of readerIframeCache.keys()) dropBook(bookId)
})

function dropBook(bookId: number): void {
  bookDataCache.delete(bookId)
  bookUrlCache.delete(bookId)
  readerIframeCache.get(bookId)?.iframe.remove()
  readerIframeCache.delete(bookId)
}
