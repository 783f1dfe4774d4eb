/*
 * Checks how a stored position leads back into the book file: comparing and cutting CFIs, finding
 * their text in a page, resolving paths in the archive, and reading the paragraphs around a word.
 * The books are built in memory from a small source. Opened archives are kept by book id, so tests
 * that need another file use another id or drop the cache first.
 */
import { expect, test } from 'vitest'
import { EPUB } from '../../../engine/src/epub'
import { makeZipLoader } from '../../../engine/src/shared/files/zipLoader'
import { buildEpub, epubEntries } from '../../../tests/fixtures/epub'
import { dropBookCaches } from '../../db/books/bookFileEvents'
import { loadBookZip, resolveZipPath } from '../bookZip'
import {
  cfiSpineIndex,
  hasCfiIndirection,
  safeCollapseCfi,
  safeCompareCfi,
  toRangeFromCfi,
} from '../cfi'
import { snapshotFromStoredEpub } from '../storedSnapshot'
import { sectionOfSpineIndex } from '../storedSpine'

const source = {
  chapters: [
    { title: 'I', body: '<p>Other.</p>' },
    { title: 'II', body: '<p>One.</p><p>She  runs\n home.</p><p>Three.</p>' },
  ],
}
const book = buildEpub(source)

/**
 * The second spine item, its second paragraph, and character 5 of the raw text. Both spaces after
 * "She" count, so this is the "r" of "runs".
 */
const startIn = 'epubcfi(/6/4!/4/4/1:5)'

test('positions are compared and cut without ever failing', () => {
  const range = 'epubcfi(/6/4!/4/4,/1:5,/1:9)'
  expect([safeCollapseCfi(range), safeCollapseCfi(range, true)]).toEqual([
    startIn,
    'epubcfi(/6/4!/4/4/1:9)',
  ])
  expect([safeCollapseCfi('epubcfi(:3)'), safeCollapseCfi('')]).toEqual([null, null])
  // Offsets are compared as numbers: 5 comes before 15, though as text it would come after.
  expect(safeCompareCfi(startIn, 'epubcfi(/6/4!/4/4/1:15)')).toBe(-1)
  expect(safeCompareCfi(startIn, 'epubcfi(/6/4)')).toBeNull()
  expect([safeCompareCfi('damaged', startIn), safeCompareCfi(startIn, '')]).toEqual([null, null])
  expect([startIn, 'epubcfi(/6/14[chap]!/4)', 'epubcfi(/4/2)'].map(cfiSpineIndex)).toEqual([
    1,
    6,
    null,
  ])
  expect([startIn, 'epubcfi(/6/4)', null].map(hasCfiIndirection)).toEqual([true, false, false])
})

test('a position means the same letters with and without the marks of the reader', () => {
  const parse = (body: string) => new DOMParser().parseFromString(body, 'text/html')
  const textAt = (body: string, cfi: string) => toRangeFromCfi(parse(body), cfi)?.toString()
  const cfi = 'epubcfi(/6/4!/4/2,/1:4,/1:8)'
  expect(textAt('<p>She runs home.</p>', cfi)).toBe('runs')
  // The mark splits the paragraph into three nodes, yet offsets 4 to 8 must still count across
  // them as one text.
  expect(textAt('<p>She <i class="tcl-1">ru</i>ns home.</p>', cfi)).toBe('runs')
  expect(textAt('<p>She runs home.</p>', 'epubcfi(/4/2)')).toBeUndefined()
})

test.each([
  ['OEBPS/content.opf', 'Text/ch1.xhtml#p3', 'OEBPS/Text/ch1.xhtml'],
  ['OEBPS/Text/ch1.xhtml', '../Images/a%20b.png', 'OEBPS/Images/a b.png'],
  ['content.opf', './ch1.xhtml', 'ch1.xhtml'],
])('from %s the reference %s leads to %s', (base, reference, path) => {
  expect(resolveZipPath(base, reference)).toBe(path)
})

test('the paragraphs around a staged word are read from its book', async () => {
  // The quotes and outer spaces of the staged text are not in the book, and the book's double
  // space and line break are not in the staged text; the sentence is found all the same.
  const snapshot = await snapshotFromStoredEpub(1, book.buffer, startIn, ' “She runs” home. ')
  const text = snapshot?.snapshotText ?? ''
  expect(text).toContain('One.\n\nShe runs home.\n\nThree.')
  expect(text.slice(snapshot?.hlStart, snapshot?.hlEnd)).toBe('She runs home.')
  expect(await snapshotFromStoredEpub(1, book.buffer, startIn, 'He walks.')).toBeNull()
  expect(await snapshotFromStoredEpub(1, book.buffer, 'epubcfi(/6/4)', '')).toBeNull()
  expect(await snapshotFromStoredEpub(1, book.buffer, 'epubcfi(/6/90!/4/2)', '')).toBeNull()
})

test('a place lies in the section that the reader shows, though a chapter before it has no file', async () => {
  const name = 'OEBPS/package.opf'
  const whole = String(epubEntries(source)[name])
  // Only the manifest entry goes. The spine still refers to the chapter, so the remaining one
  // keeps spine index 1 but becomes section 0 of the reader.
  const bytes = buildEpub(source, { [name]: whole.replace(/<item id="chapter-1".*?>/, '') })
  const { sections } = await new EPUB(await makeZipLoader(new Blob([bytes]))).init()
  const places = sections.map(({ cfi }) => cfiSpineIndex(cfi!)!)
  expect(places).toEqual([1])
  expect(await sectionOfSpineIndex(3, bytes.buffer, places[0]!)).toBe(0)
  // When the archive cannot be read, the spine index itself is the answer.
  expect(await sectionOfSpineIndex(4, new ArrayBuffer(9), 1)).toBe(1)
})

test('an archive is opened once, unless that failed or the file was replaced', async () => {
  await expect(loadBookZip(2, new ArrayBuffer(9))).rejects.toThrow()
  const archive = await loadBookZip(2, book.buffer)
  // The damaged bytes are not looked at while the archive of book 2 is kept.
  expect(await loadBookZip(2, new ArrayBuffer(9))).toBe(archive)
  dropBookCaches(2)
  expect(await loadBookZip(2, book.buffer)).not.toBe(archive)
})
