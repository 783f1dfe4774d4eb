/*
 * Checks what the catalog client accepts from the server and when it falls back on its own copies.
 * Requests go to a stubbed fetch with a fixed list of answers, storage is a fresh stub for each
 * test, and the clock is set by hand, so expiry and going offline can be played through in order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { catalogBook } from '../../../../tests/fixtures/catalog'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { fetchBookstoreCatalog, loadBookstoreFingerprints } from '../catalogClient'
import { normalizeCatalog } from '../catalogFiles'

// The pause before a retry takes no time.
vi.mock('../../../utils/async', () => ({ sleep: async () => {} }))
vi.mock('../../../utils/network/serverOrigin', () => ({ SERVER_ORIGIN: 'http://localhost:1' }))

const CATALOG = { version: 1, updated: '', books: [{ id: 'a', title: 'A' }] }
const META = {
  formatVersion: 2,
  analyzerVersion: 8,
  wordlistHash: 1,
  dictSha256: 'd',
  cocaSha256: 'c',
}

let stored: Map<string, string>

/** The server gives these answers in turn, and none after them. */
function answer(...bodies: unknown[]) {
  // Bodies are used up one by one; once they run out, a request is rejected as if offline.
  const fetch = vi.fn(async () =>
    bodies.length > 0 ? Response.json(bodies.shift()) : Promise.reject(new Error('offline')),
  )
  vi.stubGlobal('fetch', fetch)
  return fetch
}

beforeEach(() => {
  stored = stubLocalStorage()
  // Only Date is faked, so real timers still run.
  vi.useFakeTimers({ toFake: ['Date'], now: 1000 })
})
afterEach(() => vi.useRealTimers())

test.each([
  ['difficulty', { level: 11, requiredVocab: 1 }, null],
  ['difficulty', { level: 5 }, null],
  ['difficulty', { level: 10.9, requiredVocab: null }, { level: 10.9, requiredVocab: null }],
  ['tags', ['科幻', '科幻', '别的', '女性书写'], ['科幻', '女性书写']],
  ['form', '小说', ''],
  ['author', undefined, ''],
  ['wordCount', '12', 0],
  ['coverThumbUrl', ' https://a.example/c ', 'https://a.example/c'],
  ['coverThumbUrl', 'https://a.example/c d', ''],
  ['sourceUrl', 'javascript:alert(1)', ''],
  ['coverUrl', 'blob:http://localhost:1/c', ''],
  ['epubUrl', 'http://a.example/b.epub', ''],
  ['epubUrl', 'http://localhost:1/b.epub', 'http://localhost:1/b.epub'],
] as const)('%s %j becomes %j', (field, listed, kept) => {
  expect(catalogBook('a', { [field]: listed })[field]).toEqual(kept)
})

test('a repeated id keeps its first book, and an id that leaves its folder none', () => {
  const books = ['a', '..', 'a'].map((id, at) => ({ id, title: `${at}` }))
  expect(normalizeCatalog({ ...CATALOG, books }).books).toMatchObject([{ id: 'a', title: '0' }])
})

test('the catalog is tried twice, kept in the page for five minutes and stored for good', async () => {
  // Comes first, while there is neither a page copy nor a stored one to fall back on.
  answer()
  await expect(fetchBookstoreCatalog()).rejects.toThrow('书城目录不可用')

  // The first body has a book without a title and is refused, so the second attempt gets the good
  // one. That makes the two calls counted below.
  const fetch = answer({ ...CATALOG, books: [{ id: 'untitled' }] }, CATALOG)
  expect(await fetchBookstoreCatalog()).toMatchObject({ offline: false, catalog: CATALOG })
  // The copy dates from 1000, so its age is 299,999 ms, one short of the limit.
  vi.setSystemTime(300_999)
  await fetchBookstoreCatalog({ preferCache: true })
  expect(fetch).toHaveBeenCalledTimes(2)

  // At exactly 300,000 ms the copy is too old. The new request finds no answers left, and the
  // stored copy steps in.
  vi.setSystemTime(301_000)
  const fallback = await fetchBookstoreCatalog({ preferCache: true })
  expect(fallback).toMatchObject({ offline: true, fetchedAt: 1000, catalog: CATALOG })
})

test('stored fingerprints are never handed out for another basis', async () => {
  // The single answer is spent on the first load, so the later ones depend on the stored copy.
  answer({ version: 1, generatedBy: '', meta: META, books: { a: { code: 'NBF1:' } } })
  await loadBookstoreFingerprints()
  expect((await loadBookstoreFingerprints(META)).offline).toBe(true)
  const newer = { ...META, analyzerVersion: 9 }
  await expect(loadBookstoreFingerprints(newer)).rejects.toThrow('书城指纹数据不可用')
  // The copy of the other basis was removed, not just passed over.
  expect(stored.size).toBe(0)
})
