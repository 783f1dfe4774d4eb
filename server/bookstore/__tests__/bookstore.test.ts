/*
 * Runs the real stock builder on a temporary folder that holds one sound EPUB and one cut short,
 * then checks what the bookstore serves. The setup fills the server and the catalog once, and both
 * tests only read them.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import curationsFile from '../../../public/curations/curations.json'
import { prepareDictionaries } from '../../../scripts/prepare.mjs'
import {
  type BookstoreCatalog,
  isFingerprintsFile,
  normalizeCatalog,
} from '../../../src/library/catalog/catalogFiles'
import { BOOKSTORE_CATEGORIES } from '../../../src/library/catalog/catalogTerms'
import { buildEpub } from '../../../tests/fixtures/epub'
import { createServer } from '../../app'
import { createStockLoader } from '../loadStock'

/**
 * Five words repeated forty times give the word count of 200 expected below. The subject leads to
 * the poetry category, and the escaped tags become markup that the blurb must lose.
 */
const EPUB = buildEpub({
  title: 'Tides',
  author: 'Ann',
  metadata:
    '<dc:subject>Sea -- Poetry</dc:subject><dc:description>&lt;b>Wet&lt;/b></dc:description>',
  chapters: [{ title: 'Chapter 1', body: `<p>${'The water comes and goes. '.repeat(40)}</p>` }],
})

let server: ReturnType<typeof createServer>
let catalog: BookstoreCatalog

/**
 * A base is ignored for an absolute URL, so this takes the catalog's own links as well as paths.
 */
const get = (path: string) => server.request(new URL(path, 'https://store.example').href)

beforeAll(async () => {
  prepareDictionaries()
  const booksFolder = mkdtempSync(join(tmpdir(), 'vantrel-'))
  writeFileSync(join(booksFolder, 'Tides #1.epub'), EPUB)
  writeFileSync(join(booksFolder, 'cut.epub'), EPUB.subarray(0, 200))
  server = createServer({ loadStock: createStockLoader({ booksFolder }) })
  // The first request starts the builder, so the folder must be filled by now.
  catalog = await (await get('/bookstore/catalog.json')).json()
  return () => rmSync(booksFolder, { recursive: true })
}, 600_000)

test('the app takes the files as they are, and finds a book for every category and curation', async () => {
  // The round trip through JSON hands over a copy, so the original stays as it was for the
  // comparison.
  expect(normalizeCatalog(JSON.parse(JSON.stringify(catalog)))).toEqual(catalog)
  expect(isFingerprintsFile(await (await get('/bookstore/fingerprints.json')).json())).toBe(true)
  expect(new Set(catalog.books.map(({ category }) => category))).toEqual(
    new Set(BOOKSTORE_CATEGORIES),
  )
  const ids = catalog.books.map(({ id }) => id)
  const curated = curationsFile.curations.flatMap(({ books }) => books)
  expect(curated.filter(({ id }) => !ids.includes(id))).toEqual([])
})

test('a book of the folder is described by its file, and a broken one is skipped', async () => {
  // toMatchObject also compares the length of arrays, so an entry for cut.epub would fail here.
  const fromFolder = catalog.books.filter(({ source }) => source !== 'Vantrel')
  expect(fromFolder).toMatchObject([
    { title: 'Tides', author: 'Ann', category: '诗歌', blurb: 'Wet', wordCount: 200, coverUrl: '' },
  ])
  expect(new Uint8Array(await (await get(fromFolder[0]!.epubUrl)).arrayBuffer())).toEqual(EPUB)
})
