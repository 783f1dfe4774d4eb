/*
 * Runs downloads to the shelf in a real browser with a real database, once through a faked phone
 * bridge and once through a faked fetch. The bridge is set up anew before each test and plays a
 * fixed series of progress events. The tests follow a download to its book, its progress figures
 * and its cleanup, also when it is cancelled or shared.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { catalogBook } from '../../../../tests/fixtures/catalog'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { db } from '../../../db/database'
import { nativeBridge } from '../../../platform/nativeBridge'
import { catalogBookShelfState, downloadToShelf } from '../catalogDownload'

/**
 * The id holds a slash, so the test can see that it is escaped to `..%2Fa` in the file's path.
 */
const BOOK = catalogBook('../a', { title: 'Listed', author: 'Ann', epubUrl: 'https://a.example/a' })
/**
 * A signal that is never aborted.
 */
const GOES_ON = new AbortController().signal
const deleteFile = vi.fn(async () => {})
const remove = vi.fn(async () => {})

beforeEach(async () => {
  await db.books.clear()
  vi.clearAllMocks()
  // Does nothing until the code under test adds its listener, which takes its place.
  let report = (_: { url?: string; bytes?: number; contentLength?: number }) => {}
  const epub = buildEpub({ title: 'Its own title', chapters: [{ body: '<p>Text</p>' }] })
  nativeBridge.isNative = () => true
  nativeBridge.convertFileSrc = () => URL.createObjectURL(new Blob([epub]))
  nativeBridge.filesystem = {
    ...nativeBridge.filesystem,
    // The download has to go on when its folder cannot be made because it exists.
    mkdir: () => Promise.reject(new Error('exists')),
    getUri: async ({ path }) => ({ uri: path }),
    deleteFile,
    async addListener(_, listener) {
      report = listener
      return { remove }
    },
    async downloadFile() {
      // A length of 0 gives no figure, 10 of 20 gives 50, and 10 of 10 gives 99, as 100 is
      // reported last. These events carry no url and still count.
      for (const contentLength of [0, 20, 10]) report({ bytes: 10, contentLength })
      // Belongs to another download and must not show up as 25.
      report({ url: 'https://a.example/other', bytes: 1, contentLength: 4 })
      report({ url: BOOK.epubUrl, bytes: 3, contentLength: 4 })
    },
  }
})

test('a phone downloads through its cache folder, and two downloads make one book', async () => {
  const onProgress = vi.fn()
  const download = () => downloadToShelf(BOOK, { onProgress, signal: GOES_ON })
  const bookId = await download()
  expect(onProgress.mock.calls.flat()).toEqual([50, 99, 75, 100])
  expect(deleteFile).toHaveBeenCalledWith({
    path: 'bookstore-downloads/..%2Fa.epub',
    directory: 'CACHE',
  })
  expect(await catalogBookShelfState(BOOK)).toEqual({ status: 'on-shelf', bookId })
  expect(await download()).toBe(bookId)
})

test('a cancelled download leaves nothing behind', async () => {
  const download = downloadToShelf(BOOK, { onProgress() {}, signal: AbortSignal.abort() })
  await expect(download).rejects.toThrow()
  expect(await db.books.count()).toBe(0)
  // Even with a signal aborted beforehand, the file is deleted and the listener removed once.
  expect([deleteFile, remove].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})

test('a second download of a book joins the one that is still writing its file', async () => {
  const downloadFile = vi.spyOn(nativeBridge.filesystem, 'downloadFile')
  const download = (signal: AbortSignal) => downloadToShelf(BOOK, { onProgress() {}, signal })
  // Both start before either can finish. The first is cancelled, yet the file must go on to the
  // second, with a single call to the bridge.
  const [cancelled, wanted] = [download(AbortSignal.abort()), download(GOES_ON)]
  await expect(cancelled).rejects.toThrow()
  expect(await wanted).toEqual(expect.any(Number))
  expect(downloadFile).toHaveBeenCalledOnce()
})

test('a browser tells how much has come, and stops at once when cancelled', async () => {
  nativeBridge.isNative = () => false
  const epub = buildEpub({ title: 'Its own title', chapters: [{ body: '<p>Text</p>' }] })
  let send = (_: Uint8Array) => {}
  vi.spyOn(window, 'fetch').mockImplementation(async (_, init) => {
    const start = (controller: ReadableStreamDefaultController) => {
      send = (bytes) => controller.enqueue(bytes)
      // A stubbed fetch does not heed the signal by itself, so the abort is passed on to the
      // stream here.
      init!.signal!.addEventListener('abort', () => controller.error(init!.signal!.reason))
    }
    return new Response(new ReadableStream({ start }))
  })
  const percents: number[] = []
  const cancelling = new AbortController()
  const download = downloadToShelf(
    { ...BOOK, epubBytes: epub.length },
    { onProgress: (percent) => percents.push(percent), signal: cancelling.signal },
  )
  // Sent straight after the call, so this relies on fetch being reached before the download first
  // waits.
  send(epub.subarray(0, epub.length / 2))
  await waitFor(() => expect(percents).toEqual([50]))
  cancelling.abort()
  await expect(download).rejects.toThrow()
  expect(await db.books.count()).toBe(0)
})
