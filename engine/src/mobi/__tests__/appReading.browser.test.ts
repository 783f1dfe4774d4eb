/*
 * Checks what can be read from a book without opening it in the reader: its head, its encryption
 * number and its plain text. The tests build their books in memory and hand them over as a buffer,
 * a byte array or a blob.
 */
import { expect, test } from 'vitest'
import { pngImage } from '../../../../tests/fixtures/image'
import { buildMobi, type MobiKind } from '../../../../tests/fixtures/mobi'
import { extractMobiText, getMobiEncryption, readMobiHead } from '../../mobi'

const PICTURE = pngImage(1, 1)
/**
 * The second chapter has no parts and the third holds only a space. Both count as sections but add
 * no text, so four chapters give two paragraphs.
 */
const CHAPTERS = { chapters: ['<p>One</p>', [], '<p> </p>', '<p>T&amp;wo</p>'] }

test('tells the shelf what a book is without unpacking it', async () => {
  const book = buildMobi({
    ...CHAPTERS,
    title: 'Tom &amp; Jerry',
    authors: ['Caf&eacute;', 'Other'],
    resources: [PICTURE],
    cover: 1,
    encryption: 2,
  })
  const head = await readMobiHead(book.buffer)
  // Entities are decoded, and of two authors the first is named. The encryption number does not
  // keep the head from being read.
  expect(head).toMatchObject({ title: 'Tom & Jerry', author: 'Café', encrypted: true })
  expect(head.coverUrl).toMatch(/^data:image\/png;base64,/)
  expect(await (await fetch(head.coverUrl)).arrayBuffer()).toEqual(PICTURE.buffer)
  expect(await getMobiEncryption(new Blob([book]))).toBe(2)
})

test('a book that says little has an empty author and no cover', async () => {
  const book = buildMobi({ ...CHAPTERS, exth: [[503, '']], cover: 9 })
  expect(await readMobiHead(book)).toEqual({
    title: 'A Small Book',
    author: '',
    coverUrl: '',
    encrypted: false,
  })
})

test.each<MobiKind>(['mobi6', 'kf8'])(
  'gives the text of a %s book chapter by chapter',
  async (kind) => {
    const book = buildMobi({ ...CHAPTERS, packing: 'huffcdic' }, kind)
    expect(await extractMobiText(book.buffer)).toEqual({ text: 'One\n\nT&wo', sectionCount: 4 })
  },
)
