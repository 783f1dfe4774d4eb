import lora from '@fontsource/lora/files/lora-latin-400-normal.woff2?url'
import { expect, onTestFinished, test } from 'vitest'
import { buildEpub, type EntryChanges, type EpubSource } from '../../../../tests/fixtures/epub'
import { pngImage } from '../../../../tests/fixtures/image'
import { makeZipLoader } from '../../shared/zipLoader'
import { EPUB } from '../book'

async function open(source: EpubSource, changes?: EntryChanges): Promise<EPUB> {
  const loader = await makeZipLoader(new Blob([buildEpub(source, changes)]))
  return new EPUB(loader).init()
}

/** Shows a section the way the reader does, with its pictures and fonts. */
async function show(book: EPUB, index: number): Promise<Document> {
  const frame = document.createElement('iframe')
  frame.src = (await book.sections[index]!.load!()) as string
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  onTestFinished(() => frame.remove())
  await loaded
  const doc = frame.contentDocument!
  await doc.fonts.ready
  return doc
}

const chapters = ['One', 'Two', 'Three'].map((title) => ({ title, body: `<p>${title}</p>` }))

test.each([2, 3] as const)('opens a book of version %i with everything in it', async (version) => {
  const font = new Uint8Array(await (await fetch(lora)).arrayBuffer())
  const fonts = { 'fonts/idpf.woff2': font, 'fonts/vendor.woff2': font }
  const book = await open({
    version,
    title: 'Tom & Jerry',
    author: 'A. Writer',
    identifier: 'urn:uuid:3D9C1B52-6F0E-4C7A-9B1D-2A8E5F704C11',
    chapters: [
      {
        title: 'One',
        body: '<p id="a">Text[^1]</p><img src="../images/a%20b.png" srcset="../images/a%20b.png 1x"/>',
        notes: ['Note'],
      },
      ...chapters.slice(1),
    ],
    css: `@font-face { font-family: First; src: url( 'fonts/idpf.woff2' ) }
      @font-face { font-family: Second; src: url(fonts/vendor.woff2) }
      p { font-family: First, Second; font-size: large; color: rgb(1, 2, 3) } sup { font-family: Second }`,
    files: { 'images/a b.png': pngImage(30, 20), 'images/cover.png': pngImage(3, 4), ...fonts },
    scrambled: { 'fonts/idpf.woff2': 'idpf', 'fonts/vendor.woff2': 'vendor' },
    cover: 'images/cover.png',
    contents: [
      { title: 'Part', children: [{ title: 'One & only', href: 'text/chapter-1.xhtml#a' }] },
    ],
  })
  expect(book.metadata).toMatchObject({
    title: 'Tom & Jerry',
    author: [{ name: 'A. Writer' }],
    language: ['en'],
  })
  const part = version === 3 ? undefined : 'OEBPS/text/chapter-1.xhtml'
  expect(book.toc).toEqual([
    {
      label: 'Part',
      href: part,
      subitems: [
        { label: 'One & only', href: 'OEBPS/text/chapter-1.xhtml#a', subitems: undefined },
      ],
    },
  ])
  const cover = await createImageBitmap((await book.getCover())!)
  expect([cover.width, cover.height]).toEqual([3, 4])

  const doc = await show(book, 0)
  expect(doc.querySelector('img')?.naturalWidth).toBe(30)
  expect(getComputedStyle(doc.querySelector('p')!)).toMatchObject({
    color: 'rgb(1, 2, 3)',
    fontSize: '18px',
  })
  expect([...doc.fonts].map((face) => `${face.family} ${face.status}`)).toEqual([
    'First loaded',
    'Second loaded',
  ])
})

test('links and positions lead to their place, past a chapter that the manifest lacks', async () => {
  const book = await open({ chapters }, {})
  const path = 'OEBPS/text/chapter-3.xhtml'
  const doc = await book.sections[2]!.createDocument!()
  doc.body.innerHTML = '<a name="x.1"></a><p id="y">abc</p>'
  const place = (href: string) => {
    const target = book.resolveHref(href)
    return [target?.index, (target?.anchor as (doc: Document) => unknown)?.(doc)]
  }
  expect(place(path)).toEqual([2, 0])
  expect(place(`${path}#x.1`)).toEqual([2, doc.querySelector('a')])
  expect(place(`${path}#y`)).toEqual([2, doc.querySelector('p')])
  expect(place('OEBPS/text/none.xhtml')).toEqual([undefined, undefined])
  expect(book.splitTOCHref(undefined)).toEqual([])
  expect(book.sections[0]!.resolveHref!('chapter-2.xhtml#n')).toBe('OEBPS/text/chapter-2.xhtml#n')
})
