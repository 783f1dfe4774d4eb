/*
 * Runs the import against a real browser database, with books built in memory. The tests follow a
 * file from its name through its metadata and cover to the stored record, and check which outcome
 * a duplicate gets on the shelf, in the trash or after a change in how texts are read. They share
 * one database, so the books are cleared before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { buildEpub, type EntryChanges, epubEntries } from '../../../../tests/fixtures/epub'
import { pngImage } from '../../../../tests/fixtures/image'
import { buildMobi } from '../../../../tests/fixtures/mobi'
import { bookFormatFromFileName, titleFromFileName } from '../../../db/books/bookFiles'
import {
  addHighlight,
  db,
  getBook,
  getEpubProgress,
  saveEpubProgress,
  trashBook,
} from '../../../db/database'
import { makeCoverThumbnail } from '../covers'
import { readBookImportMetadata } from '../epubImport'
import { importBook } from '../importBook'

const SOURCE = { title: 'Walden', author: 'Thoreau', chapters: [{ body: '<p>Woods</p>' }] }
/**
 * `source` overrides parts of the sample book, and `changes` replaces whole entries of the
 * archive.
 */
const epub = (source = {}, name = 'walden.epub', changes?: EntryChanges) =>
  new File([buildEpub({ ...SOURCE, ...source }, changes)], name)

beforeEach(() => db.books.clear())

test.each([
  ['Novel.TXT', 'txt', 'Novel'],
  ['  My Book .azw', 'mobi', 'My Book'],
  ['book.epub.zip', undefined, 'book.epub'],
  ['.epub', 'epub', '.epub'],
  ['epub', undefined, 'epub'],
])('%j has the format %s and the title %j', (name, format, title) => {
  expect([bookFormatFromFileName(name), titleFromFileName(name)]).toEqual([format, title])
})

test('one book imported twice at once is stored once; its text edition is another book', async () => {
  const outcomes = await Promise.all([
    importBook(epub(), 'epub'),
    importBook(epub({ author: 'THOREAU' }), 'epub'),
    importBook(new File(['Woods'], 'Walden.txt'), 'txt'),
  ])
  // The imports wait for each other in the book queue, so the second already finds the first, and
  // the author's capitals make no difference. The TXT differs in format.
  expect(outcomes.map(({ kind }) => kind)).toEqual(['saved', 'inShelf', 'saved'])
})

test('untitled books are told apart by their files', async () => {
  // Cuts the rest of the title's line, so the import falls back to the unknown title and compares
  // file name and size instead.
  const opf = String(epubEntries(SOURCE)['OEBPS/package.opf']).replace(/<dc:title>.*/, '')
  const kinds = []
  for (const name of ['a.epub', 'b.epub', 'b.epub']) {
    kinds.push((await importBook(epub({}, name, { 'OEBPS/package.opf': opf }), 'epub')).kind)
  }
  // All three files have the same content: "b.epub" is new beside "a.epub" because of its name
  // alone, and a duplicate the second time.
  expect(kinds).toEqual(['saved', 'saved', 'inShelf'])
})

// `keeps` tells whose bytes the record holds afterwards. "restore" takes the new file only where
// the old bytes were dropped, whereas "replace" takes it even though they are still there.
test.each([
  { trashed: 'leave', dropFile: false, kind: 'inTrash', keeps: 'old' },
  { trashed: 'restore', dropFile: false, kind: 'restored', keeps: 'old' },
  { trashed: 'restore', dropFile: true, kind: 'restored', keeps: 'new' },
  { trashed: 'replace', dropFile: false, kind: 'restored', keeps: 'new' },
] as const)('a trashed duplicate: %j', async ({ trashed, dropFile, kind, keeps }) => {
  const { bookId } = await importBook(new File(['old'], 'Notes.txt'), 'txt')
  await trashBook(bookId, { dropFile })
  const outcome = await importBook(new File(['new'], 'Notes.txt'), 'txt', { trashed })
  expect(outcome).toMatchObject({ kind, bookId })
  expect(await new Response((await getBook(bookId))?.data).text()).toBe(keeps)
})

test.each([
  ['is read anew at the same line', 'reread', 'epubcfi(/6/4!/4/4)', false],
  ['stays as it is while it holds marks', 'marked', 'epubcfi(/6/2!/4/12/1:2)', true],
])('a Chinese text that a former version garbled %s', async (_, text, cfi, isMarked) => {
  // 第一章 中文 中文 第二章 中文
  const lines = ['b5dad2bbd5c2', 'd6d0cec4', 'd6d0cec4', 'b5dab6fed5c2', 'd6d0cec4']
  // The text in GB18030, two hex digits to a byte, with 0a as the line break between the lines.
  const bytes = Uint8Array.from(lines.join('0a').match(/../g)!, (byte) => Number.parseInt(byte, 16))
  const file = new File([bytes], 'Garbled.txt')
  const { bookId } = await importBook(file, 'txt')
  // Makes the record look as the former version left it: no rule version, and an encoding that
  // turns each Chinese character into two wrong ones.
  await db.books.update(bookId, { txtRuleVersion: undefined, encoding: 'windows-1252' })
  await saveEpubProgress(bookId, {
    cfi: 'epubcfi(/6/2!/4/12/1:2)',
    percentage: 0.8,
    chapterTitle: 'Garbled',
    bookCurrentPage: 4,
    bookTotalPages: 5,
  })
  const mark = { bookId, cfiRange: '', text: '', note: '', color: '' }
  // The highlight's fields are empty because its existence alone must stop the rereading.
  if (isMarked) await addHighlight(mark)

  // In the reread case the place moves from the first section, /6/2, to the second, /6/4, while
  // the percentage stays at 0.8.
  expect(await importBook(file, 'txt')).toMatchObject({ kind: 'inShelf', text, bookId })
  expect((await getBook(bookId))?.encoding).toBe(isMarked ? 'windows-1252' : 'gb18030')
  expect(await getEpubProgress(bookId)).toMatchObject({ cfi, percentage: 0.8 })
  // Importing once more changes nothing: a reread text is now up to date, and a marked one is
  // still held back.
  const again = { text: isMarked ? 'marked' : 'unchanged' }
  expect(await importBook(file, 'txt')).toMatchObject(again)
})

test('a cover that is no picture is left out', async () => {
  const file = epub({ files: { 'cover.png': '<script>alert(1)</script>' }, cover: 'cover.png' })
  const metadata = await readBookImportMetadata('epub', file.name, file)
  // The full cover is kept only if a thumbnail could be drawn from it, so both fields end up
  // empty.
  expect(metadata).toMatchObject({ title: 'Walden', coverUrl: '', coverThumbnail: '' })
})

test('a thumbnail shows the middle of a wide picture', async () => {
  // Filling 180 by 240 from 600 by 600 takes the larger scale, 0.4, and draws 240 by 240. That
  // cuts 30 pixels from each side, or 75 of the source, which is just the width of the red strips.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="600">
    <rect width="600" height="600" fill="red"/><rect x="75" width="450" height="600" fill="blue"/></svg>`
  const image = new Image()
  image.src = await makeCoverThumbnail(new Blob([svg], { type: 'image/svg+xml' }), 180, 240)
  await image.decode()
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!
  context.drawImage(image, 0, 0)
  // One row at half the height, across the full width, so a strip left on either side would show.
  const { data } = context.getImageData(0, 120, 180, 1)
  expect([image.width, image.height]).toEqual([180, 240])
  // Every fourth value from 0 is a pixel's red. Blue has none and a red strip would give 255; the
  // margin up to 60 allows for JPEG blur.
  expect(Math.max(...data.filter((_, at) => at % 4 === 0))).toBeLessThan(60)
})

// The second title is what an object turned into text looks like; it counts as no title, and the
// file name without its extension steps in.
test.each([
  [
    buildMobi({
      title: 'Emma',
      authors: ['Austen'],
      chapters: ['<p>A</p>'],
      resources: [pngImage(3, 4)],
      cover: 1,
    }),
    { title: 'Emma', author: 'Austen', coverThumbnail: expect.stringContaining('data:image/jpeg') },
  ],
  [buildMobi({ title: '[object Object]', chapters: ['<p>A</p>'] }), { title: 'From the name' }],
])('MOBI metadata %#', async (bytes, expected) => {
  const metadata = await readBookImportMetadata('mobi', 'From the name.mobi', new Blob([bytes]))
  expect(metadata).toMatchObject({ ...expected, format: 'mobi' })
})

test('a Kindle file that the reader could not open is refused', async () => {
  const book = { title: 'Emma', chapters: ['<p>A</p>'] }
  const plainText = buildMobi(book)
  // Bytes 60 to 67 of a Palm database name its type and creator, "BOOKMOBI" in a Kindle book. This
  // pair marks a plain text document.
  plainText.set(new TextEncoder().encode('TEXtREAd'), 60)
  const withoutIndex = buildMobi(book, 'kf8', (records) => {
    for (const record of records) {
      // Blanks the index records but keeps their length, so the rest of the file stays in place.
      if (new TextDecoder().decode(record.subarray(0, 4)) === 'INDX') record.fill(0)
    }
  })
  // The last file is too short to hold even a header.
  for (const bytes of [plainText, withoutIndex, Uint8Array.of(1, 2, 3)]) {
    const read = readBookImportMetadata('mobi', 'a.mobi', new Blob([bytes]))
    await expect(read).rejects.toMatchObject({ code: 'mobi-unreadable' })
  }
})
