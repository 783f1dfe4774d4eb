import { beforeEach, expect, test, vi } from 'vitest'
import { catalogBook } from '../../../../tests/fixtures/catalog'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { db } from '../../../db/database'
import { nativeBridge } from '../../../platform/nativeBridge'
import { catalogBookShelfState, downloadToShelf } from '../catalogDownload'

const BOOK = catalogBook('../a', { title: 'Listed', author: 'Ann', epubUrl: 'https://a.example/a' })
const deleteFile = vi.fn(async () => {})
const remove = vi.fn(async () => {})

beforeEach(async () => {
  await db.books.clear()
  vi.clearAllMocks()
  let report = (_: { url?: string; bytes?: number; contentLength?: number }) => {}
  const epub = buildEpub({ title: 'Its own title', chapters: [{ body: '<p>Text</p>' }] })
  nativeBridge.isNative = () => true
  nativeBridge.convertFileSrc = () => URL.createObjectURL(new Blob([epub]))
  nativeBridge.filesystem = {
    ...nativeBridge.filesystem,
    mkdir: () => Promise.reject(new Error('exists')),
    getUri: async ({ path }) => ({ uri: path }),
    deleteFile,
    async addListener(_, listener) {
      report = listener
      return { remove }
    },
    async downloadFile() {
      for (const contentLength of [0, 20, 10]) report({ bytes: 10, contentLength })
      report({ url: 'https://a.example/other', bytes: 1, contentLength: 4 })
      report({ url: BOOK.epubUrl, bytes: 3, contentLength: 4 })
    },
  }
})

test('a phone downloads through its cache folder, and two downloads make one book', async () => {
  const onProgress = vi.fn()
  const download = () => downloadToShelf(BOOK, { onProgress, isCancelled: () => false })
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
  expect(await downloadToShelf(BOOK, { onProgress() {}, isCancelled: () => true })).toBeNull()
  expect(await db.books.count()).toBe(0)
  expect([deleteFile, remove].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})

test('a second download of a book joins the one that is still writing its file', async () => {
  const downloadFile = vi.spyOn(nativeBridge.filesystem, 'downloadFile')
  const download = (cancelled: boolean) =>
    downloadToShelf(BOOK, { onProgress() {}, isCancelled: () => cancelled })
  expect(await Promise.all([download(true), download(false)])).toEqual([null, expect.any(Number)])
  expect(downloadFile).toHaveBeenCalledOnce()
})
