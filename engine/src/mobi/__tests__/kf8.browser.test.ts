/*
 * Checks what is particular to KF8 books: resources that chapters name by kindle: addresses, fixed
 * layouts, the fall back from XHTML to HTML, and contents with entries that lead nowhere. Most
 * tests open a generated book and look at the documents its sections show; resources are fetched
 * through their blob URLs, so they have to be read before the book is destroyed.
 */
import { expect, test, vi } from 'vitest'
import { pngImage } from '../../../../tests/fixtures/image'
import { fontRecord } from '../../../../tests/fixtures/mobi'
import { openMobi, shownDocument } from './openMobi'

const PICTURE = pngImage(2, 3)
/**
 * The values wrap at 256: item 36 is 252 and item 37 is 3.
 */
const FONT = Uint8Array.from({ length: 3000 }, (_, i) => i * 7)
const read = async (url: string | undefined) => (await fetch(url!)).text()
const urlIn = (text: string | null | undefined) => /blob:[^")]+/.exec(text ?? '')?.[0]

test('chapters show style sheets, fonts and drawings, and nothing in them can run', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const drawing = '<img src="kindle:flow:0002?mime=image/svg+xml"/>'
  // The first flow imports itself, which cannot be resolved because its own URL would be needed
  // first. The second is a drawing with a script handler, used twice. Picture 9 does not exist, as
  // the book has two resources.
  const book = await openMobi(
    {
      chapters: [
        `<p onclick="alert(1)">${drawing}${drawing}<img picture="1"/><img picture="9"/></p><script>alert(2)</script>`,
      ],
      resources: [PICTURE, fontRecord(FONT, crypto.getRandomValues(new Uint8Array(16)))],
      flows: [
        '@import "kindle:flow:0001?mime=text/css"; @font-face { src: url(kindle:embed:0002) }',
        '<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" onload="alert(3)"><image xlink:href="kindle:embed:0001?mime=image/png"/></svg>',
      ],
    },
    'kf8',
  )
  const doc = await shownDocument(book.sections[0])
  expect(doc.documentElement.outerHTML).not.toContain('alert')
  // The drawings are now inline svg elements, which leaves two img elements in the chapter: the
  // picture and the missing one.
  const drawings = [...doc.querySelectorAll('p > svg > image')]
  const urls = drawings.map((image) => image.getAttribute('xlink:href'))
  const [picture, missing] = [...doc.querySelectorAll('img')].map(({ src }) => src)
  // Both drawings and the img share one URL for the same resource.
  expect(urls).toEqual([picture, picture])
  expect(await (await fetch(picture!)).arrayBuffer()).toEqual(PICTURE.buffer)
  expect(missing).toBe('kindle:embed:0009?mime=image/png')
  expect(warn).toHaveBeenCalledOnce()

  const css = await read(doc.querySelector('link')!.href)
  // The import of itself stays as it was written.
  expect(css).toContain('@import "kindle:flow:0001?mime=text/css"')
  const font = await (await fetch(urlIn(css)!)).arrayBuffer()
  // The font was stored with a random key, so equal bytes mean that it was decoded.
  expect(new Uint8Array(font)).toEqual(FONT)
  book.destroy()
  // Destroying the book revokes its URLs, so the same fetch now fails.
  await expect(read(picture)).rejects.toThrow()
})

test('pages of a fixed layout know their size, side and direction', async () => {
  const book = await openMobi(
    {
      chapters: ['<p>1</p>', [], '<p>2</p>'],
      exth: [
        [122, 'true'],
        [126, '600x800'],
        [527, 'rtl'],
      ],
      spine: '<itemref skelid="2" properties="x rendition:page-spread-left"/>',
    },
    'kf8',
  )
  expect(book).toMatchObject({
    dir: 'rtl',
    rendition: { layout: 'pre-paginated', viewport: { width: '600', height: '800' } },
  })
  // A chapter without parts keeps its slot as a section outside the linear order. Without it the
  // last page would move to index 1 and no longer match the skelid 2 of its spine entry.
  expect(book.sections[1]).toEqual({ linear: 'no' })
  expect(book.sections[2]!.pageSpread).toBe('left')
})

test('one chapter that is no XHTML makes the rest be read as HTML', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const book = await openMobi({ chapters: ['<p>1</p>', '<p>2<br></p>', '<p>3</p>'] }, 'kf8')
  const types: string[] = []
  // The sections are loaded one after the other because the order matters. The open br in the
  // second is not valid XML, and from then on the third is read as HTML too, though it would parse
  // as XHTML.
  for (const section of book.sections) types.push((await shownDocument(section)).contentType)
  expect(types).toEqual(['application/xhtml+xml', 'text/html', 'text/html'])
})

test('contents keep the entries that lead somewhere', async () => {
  const contents = [
    { title: 'Lost', place: 'one', children: [{ title: 'Kept', place: 'one' }] },
    { title: 'One', place: 'one' },
  ]
  const book = await openMobi(
    { chapters: ['<p place="one">1</p>'], contents },
    'kf8',
    (records) => {
      // The entry for "Lost" is expected in the last record that has an IDXT part. Once its
      // position is gone, its child takes its place in the contents.
      const index = records.findLastIndex((record) => hasText(record, 'IDXT'))
      dropPosition(records[index]!)
    },
  )
  expect(book.toc!.map(({ label }) => label)).toEqual(['Kept', 'One'])
})

const hasText = (record: Uint8Array, text: string) =>
  new TextDecoder('latin1').decode(record).includes(text)

/** Clears the bit that announces the position of the first entry of an index. */
function dropPosition(record: Uint8Array): void {
  // The first entry starts at byte 192 with the length of its name, then come the name and the
  // byte of flags. A name of 3 bytes puts the flags at 196, and the mask clears their highest bit.
  const [entry, nameLength] = [192, record[192]!]
  record[entry + 1 + nameLength]! &= 0x7f
}

test('a leftover srcset does not hide the picture that the book has', async () => {
  const chapters = ['<img picture="1" srcset="../images/title-2x.png 2x, ../images/title.png 1x"/>']
  const book = await openMobi({ chapters, resources: [pngImage(1, 1)] }, 'kf8')
  const picture = (await shownDocument(book.sections[0])).querySelector('img')!
  // A browser may choose a candidate from srcset over src, so the attribute has to go for the blob
  // URL to be used.
  expect([picture.src.slice(0, 5), picture.srcset]).toEqual(['blob:', ''])
})
