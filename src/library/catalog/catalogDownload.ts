import { findBookByTitleAuthor, isRetired, isTrashed } from '../../db/database'
import { nativeBridge } from '../../platform/nativeBridge'
import { readNativeFile } from '../../platform/nativeFiles'
import { singleFlight } from '../../utils/async'
import { clamp } from '../../utils/clamp'
import { fetchWithTimeout, longBodyChunks } from '../../utils/network/request'
import { importBook } from '../import/importBook'
import type { CatalogBook } from './catalogFiles'

export type CatalogShelfState =
  { status: 'none' } | { status: 'trashed' | 'on-shelf'; bookId: number }

interface DownloadOptions {
  /** In percent. */
  onProgress: (percent: number) => void
  /** Cancels the download until 100 percent are reported. A phone's transfer goes on, for nothing. */
  signal: AbortSignal
}

const EPUB_TYPE = 'application/epub+zip'
const DOWNLOAD_FOLDER = 'bookstore-downloads'

export async function catalogBookShelfState(book: CatalogBook): Promise<CatalogShelfState> {
  const stored = await findBookByTitleAuthor(book.title, book.author, 'epub')
  if (!stored || isRetired(stored)) return { status: 'none' }
  return { status: isTrashed(stored) ? 'trashed' : 'on-shelf', bookId: stored.id }
}

/**
 * Downloads a book and resolves to its id on the shelf. A copy in the trash comes back with the new
 * bytes, and one that reached the shelf meanwhile is not added again.
 */
export async function downloadToShelf(
  book: CatalogBook,
  { onProgress, signal }: DownloadOptions,
): Promise<number> {
  const { id, title, author, epubUrl } = book
  if (!epubUrl) throw new Error('这本书没有下载地址')
  const name = `${encodeURIComponent(id)}.epub`
  const file = await (nativeBridge.isNative()
    ? downloadNatively(epubUrl, name, onProgress)
    : downloadInPage(book, name, { onProgress, signal }))
  signal.throwIfAborted()
  onProgress(100)
  // Stored under the catalog's title and author, by which the bookstore finds it again.
  const { bookId } = await importBook(file, 'epub', {
    trashed: 'replace',
    amend: (metadata) => ({ ...metadata, title, author }),
  })
  return bookId
}

async function downloadInPage(
  { epubUrl, epubBytes }: CatalogBook,
  name: string,
  { onProgress, signal }: DownloadOptions,
): Promise<File> {
  const response = await fetchWithTimeout(epubUrl, { signal })
  if (!response.ok) throw new Error(`下载失败 HTTP ${response.status}`)
  const chunks: BlobPart[] = []
  let bytes = 0
  for await (const chunk of longBodyChunks(response)) {
    chunks.push(chunk)
    bytes += chunk.length
    onProgress(runningPercent(bytes, epubBytes))
  }
  return new File(chunks, name, { type: EPUB_TYPE })
}

/** Only a whole file makes 100. */
function runningPercent(bytes: number, total: number): number {
  return total > 0 ? clamp(Math.round((bytes / total) * 100), 0, 99) : 0
}

async function downloadNatively(
  url: string,
  name: string,
  onProgress: DownloadOptions['onProgress'],
): Promise<File> {
  // The native side may encode a URL that it was given in plain characters.
  const { href } = new URL(url)
  const listener = await nativeBridge.filesystem.addListener(
    'progress',
    ({ url: reported = url, bytes, contentLength = 0 }) => {
      if (new URL(reported, url).href !== href) return
      if (bytes === undefined || contentLength <= 0) return
      onProgress(runningPercent(bytes, contentLength))
    },
  )
  try {
    return await transferThroughCache(url, name)
  } finally {
    await listener.remove().catch(() => {})
  }
}

/**
 * Goes through a file in the app's cache folder, which is deleted once it has been read. A second
 * download of the book joins the first, since the two would overwrite and delete each other's file.
 */
const transferThroughCache = singleFlight(
  async (url: string, name: string): Promise<File> => {
    const { filesystem } = nativeBridge
    const place = { path: `${DOWNLOAD_FOLDER}/${name}`, directory: 'CACHE' } as const
    // Fails when the folder exists.
    await filesystem.mkdir({ ...place, path: DOWNLOAD_FOLDER, recursive: true }).catch(() => {})
    try {
      await filesystem.downloadFile({ ...place, url, progress: true })
      return await readNativeFile((await filesystem.getUri(place)).uri, name, EPUB_TYPE)
    } finally {
      await filesystem.deleteFile(place).catch(() => {})
    }
  },
  (_url, name) => name,
)
