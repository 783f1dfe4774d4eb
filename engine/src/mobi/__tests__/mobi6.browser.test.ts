/*
 * Opens small MOBI books built in memory and checks which places their links and contents reach,
 * where page breaks cut the text into sections, and how indents become contents levels. Books come
 * from openMobi, and follow loads the shown document of a link's section and asks for the place in
 * it. Two tests cast the book to MOBI6 because they call its methods directly; the one for indents
 * needs no book and hands parsed markup to contentsFromPage.
 */
import { expect, test } from 'vitest'
import { pngImage } from '../../../../tests/fixtures/image'
import type { MOBI6 } from '../../mobi'
import { TOCProgress } from '../../progress'
import { contentsFromPage } from '../contentsTree'
import { follow, openMobi, shownDocument } from './openMobi'

const parse = (markup: string) => new DOMParser().parseFromString(markup, 'text/html')

/** The start of an element's markup, or of the text behind a point. */
function nameOf(place: Element | Range): string {
  if (!('startContainer' in place)) return place.outerHTML.slice(0, 13)
  return (place.startContainer as Text).data.slice(place.startOffset)
}

test('links and contents of a book without chapters find their places in it', async () => {
  const source = {
    chapters: [
      `<div place="list"><a to="one">One</a></div><div><a to="two">Two</a></div>
      <p><a to="word">word</a> <a to="picture">picture</a> <a filepos="0000000000">into a tag</a><b filepos="999999999999"></b></p>
      <h1 place="one">One</h1><p>Text with a <i place="word">word</i> in it.</p>
      <div place="picture"><img picture="1"/></div><div place="two"><p>Two</p></div><p>End</p>`,
    ],
    guide: [{ type: 'toc', title: 'Contents', place: 'list' }],
    resources: [pngImage(1, 1)],
  }
  const book = (await openMobi(source, 'mobi6', ([, text]) => {
    // The ten zeros become the offset one byte behind the < of the last paragraph, so this link
    // leads into the middle of a tag. Ten digits replace ten digits, which keeps all other offsets
    // in the record valid, and latin1 gives one character per byte, so positions in the string are
    // byte positions.
    const markup = new TextDecoder('latin1').decode(text)
    const offset = String(markup.indexOf('<p>End') + 1).padStart(10, '0')
    text!.set(new TextEncoder().encode(offset), markup.indexOf('0000000000'))
  })) as MOBI6
  const doc = await shownDocument(book.sections[0])
  // Ids here would mean that anchors were written into the markup; the targets must be found
  // without them.
  expect(doc.querySelectorAll('[id]')).toHaveLength(0)
  const targets = [...doc.querySelectorAll('a[href]')].map((link) => link.getAttribute('href')!)
  const places = await Promise.all(targets.map((href) => follow(book, href)))
  // Names of elements are cut at 13 characters. The last link points into a tag and ends up at the
  // text right behind it, End.
  expect(places.map(({ place }) => nameOf(place as Element | Range))).toEqual([
    '<h1>One</h1>',
    '<div><p>Two</',
    '<i>word</i>',
    '<div><img rec',
    'End',
  ])

  const progress = new TOCProgress()
  await progress.init({
    toc: book.toc!,
    ids: [0],
    splitHref: (href) => book.splitTOCHref(href),
    getFragment: (shown, fragment) => book.getTOCFragment(shown, fragment as never),
  })
  const labelAt = (element: Element) => {
    const range = doc.createRange()
    range.selectNodeContents(element)
    return progress.getProgress(0, range)?.label
  }
  expect([labelAt(doc.querySelector('i')!), labelAt(doc.body.lastElementChild!)]).toEqual([
    'One',
    'into a tag',
  ])
})

test('every form of a page break starts a section and is shown in none', async () => {
  const book = (await openMobi({
    chapters: ['a', 'b< PageBreak x="1">c<a filepos=0000000060>1</a><a filepos="60">2</a>', 'd'],
  })) as MOBI6
  const texts = await Promise.all(book.sections.map((section) => section.createDocument!()))
  expect(texts.map(({ body }) => body.textContent)).toEqual(['a', 'b', 'c12', 'd'])
  // Both links mean offset 60, but each spelling of the digits gets an anchor id of its own.
  expect(texts.flatMap((doc) => [...doc.querySelectorAll('[id]')].map(({ id }) => id))).toEqual([
    'filepos0000000060',
    'filepos60',
  ])
  expect(book.resolveHref('filepos:99999').index).toBe(-1)
  expect(() => book.resolveHref('elsewhere')).toThrow()
})

test.each([
  ['the same indent', '<p>A</p><p>B</p>', ['A', 'B']],
  [
    'deeper and back',
    'A<blockquote>B</blockquote><blockquote>C</blockquote>D',
    [['A', 'B', 'C'], 'D'],
  ],
  [
    'back to an indent never seen',
    'A<blockquote><blockquote>B</blockquote></blockquote><blockquote>C</blockquote>D',
    [['A', 'B'], 'C', 'D'],
  ],
])('contents take their levels from the indent: %s', (_, markup, expected) => {
  // Each lone capital becomes a link; the lower-case tag names do not match. The spaces around the
  // letter check that labels are trimmed.
  const linked = markup.replace(/\b[A-D]\b/g, '<a filepos="1"> $& </a>')
  const tree = contentsFromPage(parse(linked)).map(({ label, subitems }) =>
    subitems ? [label, ...subitems.map((item) => item.label)] : label,
  )
  expect(tree).toEqual(expected)
})

test('a book without a contents page takes them from its index, and gets no anchors for them', async () => {
  const book = await openMobi({
    chapters: [
      '<h1 place="one">One</h1><p><a to="note">*</a></p>',
      '<p place="note">A note</p><h1 place="two">Two</h1><p>Text</p><h2 place="scene">Scene</h2>',
    ],
    index: [
      { title: 'One', place: 'one' },
      { title: 'Two', place: 'two', children: [{ title: 'Scene', place: 'scene' }] },
    ],
  })
  const entries = book.toc!.flatMap((entry) => [entry, ...(entry.subitems ?? [])])
  const places = await Promise.all(entries.map(({ href }) => follow(book, href!)))
  expect(entries.map(({ label }) => label)).toEqual(['One', 'Two', 'Scene'])
  expect(places.map(({ place }) => (place as Element).textContent)).toEqual(['One', 'Two', 'Scene'])
  // The one link element is the anchor for the note, which the first chapter links to; Two and
  // Scene are reached without any.
  expect(places[1]!.doc.querySelectorAll('a')).toHaveLength(1)
})
