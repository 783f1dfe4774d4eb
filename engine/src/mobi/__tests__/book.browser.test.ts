/*
 * Opens one small book in each kind and packing and checks that the same content comes out:
 * metadata, cover, contents, links, pictures and text. A second test turns ranges in the shown
 * chapters into CFIs and resolves them again. Both compare nodes by identity where they can, since
 * equal text alone could come from the wrong place.
 */
import { expect, test } from 'vitest'
import { pngImage } from '../../../../tests/fixtures/image'
import type { MobiKind, MobiSource } from '../../../../tests/fixtures/mobi'
import type { Packing } from '../../../../tests/fixtures/mobiPacking'
import { fromRange, joinIndir } from '../../epubcfi'
import { follow, openMobi, shownDocument } from './openMobi'

const PICTURE = pngImage(2, 3)
/**
 * Gives roughly 16,000 characters. The quotes and accented letters take two or three bytes each in
 * UTF-8, so a reader that mixed up byte offsets and character offsets would land in the wrong
 * place.
 */
const words = (chapter: string) =>
  Array.from({ length: 900 }, (_, i) => `${chapter}${i} “naïve” café`).join(' ')

/**
 * The second chapter comes in two parts that must end up in one section, and the link in the first
 * chapter leads forward into the last one. Picture and cover numbers count from one.
 */
const BOOK: MobiSource = {
  title: 'Tom &amp; Jerry',
  authors: ['A. One', 'B. Two'],
  chapters: [
    `<h1 place="one">One</h1><p>First <a to="note">note</a> of all. <img picture="1"/></p>`,
    [
      `<h1 place="two">Two</h1><p>${words('x')}</p>`,
      `<h2 place="scene">A scene</h2><p>${words('y')}</p>`,
    ],
    `<h1 place="three">Three</h1><p>${words('z')}</p><p place="note">The <b>note</b>.</p>`,
  ],
  contents: [
    { title: 'One', place: 'one' },
    { title: 'Two', place: 'two', children: [{ title: 'A scene', place: 'scene' }] },
    { title: 'Three', place: 'three' },
  ],
  guide: [{ type: 'text', title: 'Start', place: 'one' }],
  resources: [PICTURE],
  cover: 1,
}

test.each<[MobiKind, Packing, number]>([
  ['mobi6', 'none', 0],
  ['mobi6', 'palmdoc', 3],
  ['mobi6', 'huffcdic', 1],
  ['kf8', 'none', 7],
  ['kf8', 'palmdoc', 1],
  ['kf8', 'huffcdic', 3],
  ['combined', 'palmdoc', 1],
])('a %s book packed by %s opens with all it holds', async (kind, packing, trailingFlags) => {
  const book = await openMobi({ ...BOOK, packing, trailingFlags }, kind)
  expect(book.metadata).toMatchObject({
    identifier: '4711',
    title: 'Tom & Jerry',
    author: ['A. One', 'B. Two'],
    language: 'en-US',
  })
  expect(new Uint8Array(await (await book.getCover())!.arrayBuffer())).toEqual(PICTURE)
  expect(book.landmarks![0]).toMatchObject({ label: 'Start', type: ['text'] })

  const [one, two, three] = book.toc!
  expect(book.toc!.map(({ label }) => label)).toEqual(['One', 'Two', 'Three'])
  for (const [item, section, text] of [
    [one, 0, 'One'],
    [two, 1, 'Two'],
    [two!.subitems![0], 1, 'A scene'],
    [three, 2, 'Three'],
  ] as const) {
    // An href has to lead to its place in two ways: by following it, and by splitting it into a
    // section id and a fragment that is then looked up in the document. The scene is expected in
    // section 1 like its parent, because it is a part of that chapter.
    const { index, doc, place } = await follow(book, item!.href!)
    expect([index, textFrom(doc, place as Element)]).toEqual([section, text])
    const [id, fragment] = book.splitTOCHref(item!.href)
    expect(id).toBe(book.sections[section]!.id)
    expect(book.getTOCFragment(doc, fragment as never)).toBe(place)
  }

  const first = await shownDocument(book.sections[0])
  const link = first.querySelector('a[href]')!.getAttribute('href')!
  expect(book.isExternal(link)).toBe(false)
  const note = await follow(book, link)
  // The bold word splits the sentence, so the first text node of the note ends after "The ".
  expect([note.index, textFrom(note.doc, note.place as Element)]).toEqual([2, 'The '])
  const picture = await fetch(first.querySelector('img')!.src)
  expect(new Uint8Array(await picture.arrayBuffer())).toEqual(PICTURE)

  const second = await book.sections[1]!.createDocument!()
  // The exact match also shows that nothing is lost, doubled or left over where the two parts
  // meet.
  expect(second.body.textContent).toBe(`Two${words('x')}A scene${words('y')}`)
})

/** The first text at or behind a place. */
function textFrom(doc: Document, place: Element): string {
  // The walker goes on from the place in document order, so this also works for an element that
  // has no text of its own.
  const walker = doc.createTreeWalker(doc.documentElement, NodeFilter.SHOW_TEXT)
  walker.currentNode = place
  return walker.nextNode()!.nodeValue!
}

test.each<MobiKind>(['mobi6', 'kf8'])(
  'positions in a %s book lead back to their text',
  async (kind) => {
    const book = await openMobi({ ...BOOK, packing: 'palmdoc' }, kind)
    for (const section of book.sections) {
      const doc = await shownDocument(section)
      const texts: Text[] = []
      const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
      while (walker.nextNode()) texts.push(walker.currentNode as Text)
      for (let i = 0; i < texts.length; i++) {
        const range = doc.createRange()
        // Each range starts a third of the way into a text and runs to the end of the chapter.
        // "One" gives offset 1, so that range begins with "ne".
        range.setStart(texts[i]!, Math.floor(texts[i]!.length / 3))
        range.setEnd(texts.at(-1)!, texts.at(-1)!.length)
        const { index, anchor } = book.resolveCFI(joinIndir(section.cfi!, fromRange(range)))!
        const found = (anchor as (doc: Document) => Range)(doc)
        expect(book.sections[index]).toBe(section)
        expect(found.toString()).toBe(range.toString())
        // The end of one text and the start of the next give the same string, so the node itself
        // is compared too.
        expect(found.startContainer).toBe(range.startContainer)
      }
    }
  },
)
