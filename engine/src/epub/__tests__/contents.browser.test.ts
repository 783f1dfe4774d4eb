/*
 * Checks where a book's table of contents, page list and landmarks come from, and which pages
 * leave the reading order because they merely repeat the contents. The first tests damage or
 * replace one source of the lists at a time to see which is used next. The later ones build a book
 * around a single page of links with withPage and look at which sections have become non-linear.
 * Hiding a page must leave the contents themselves as they were.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { EpubSource } from '../../../../tests/fixtures/epub'
import { edited, openEpub, PACKAGE, titled } from './openEpub'

afterEach(() => vi.restoreAllMocks())

const NAV = 'OEBPS/nav.xhtml'
const labels = (items: { label?: string | null }[] | null | undefined) =>
  items?.map(({ label }) => label)

test('reads the navigation document, each list from the first place that has one', async () => {
  const source = titled('One', 'Two')
  // The first toc list has no entries and is passed over for the second. Blanks in a label are
  // collapsed, a heading without a link has no href, and a link without text takes its title.
  const lists = `<nav epub:type="toc"><h1>Contents</h1></nav>
    <nav epub:type="toc"><ol><li><span> Part \n one </span><ol><li><a href="text/chapter-1.xhtml#s%2520t">One</a></li></ol></li>
      <li><a href="text/50%25.xhtml" title="Untitled"></a></li></ol></nav>
    <nav epub:type="page-list"><ol><li><a href="text/chapter-1.xhtml#p1">1</a></li></ol></nav>
    <nav epub:type="landmarks"><ol><li><a epub:type="bodymatter x" href="text/chapter-1.xhtml">Start</a></li></ol></nav>`
  const book = await openEpub(source, edited(source, NAV, /<nav.*nav>/s, lists))
  const path = 'OEBPS/text/chapter-1.xhtml'
  expect(book.toc).toMatchObject([
    { label: 'Part one', href: undefined, subitems: [{ label: 'One', href: `${path}#s t` }] },
    { label: 'Untitled', href: 'OEBPS/text/50%.xhtml', subitems: undefined },
  ])
  expect(book.pageList).toMatchObject([{ label: '1', href: `${path}#p1` }])
  expect(book.landmarks).toMatchObject([{ label: 'Start', type: ['bodymatter', 'x'], href: path }])
})

test('falls back to the older contents, then to a lenient reading of the newer', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const source: EpubSource = {
    ...titled('One', 'Two'),
    guide:
      '<reference type="text" title="Start" href="text/chapter-1.xhtml"/><reference title="?"/>',
  }
  // The unclosed br makes the navigation document invalid XML, which sends the reader to the older
  // toc.ncx.
  const broken = edited(source, NAV, 'One', 'One<br>')
  // Only the first target is removed. That One then has no href proves that the labels came from
  // toc.ncx.
  const withoutTarget = edited(source, 'OEBPS/toc.ncx', /<content[^>]*>/, '')
  const book = await openEpub(source, { ...broken, ...withoutTarget })
  expect(book.toc).toMatchObject([
    { label: 'One', href: undefined },
    { label: 'Two', href: 'OEBPS/text/chapter-2.xhtml' },
  ])
  // The guide's second reference has no href and is left out.
  expect(labels(book.landmarks)).toEqual(['Start'])
  // With toc.ncx gone as well, the broken navigation document is read leniently after all.
  const bare = await openEpub(source, { ...broken, 'OEBPS/toc.ncx': null })
  expect(labels(bare.toc)).toEqual(['One', 'Two'])
  // A valid navigation document whose list is empty also gives way to toc.ncx.
  const empty = await openEpub(source, edited(source, NAV, /<ol>.*<\/ol>/s, '<ol></ol>'))
  expect(labels(empty.toc)).toEqual(['One', 'Two'])
})

const chapter = (number: number) => `chapter-${number}.xhtml`
const links = (...numbers: number[]) =>
  numbers.map((number) => `<a href="${chapter(number)}#x">Chapter ${number}</a>`).join(' ')
/** A book whose second file is a page of links, of ten chapters that the contents lead to. */
const withPage = (body: string): EpubSource => ({
  chapters: [
    { body: 'Title' },
    { body },
    ...Array.from({ length: 10 }, (_, i) => ({ title: `${i + 3}`, body: 'Text' })),
  ],
})
const ALL = links(3, 4, 5, 6, 7, 8, 9, 10, 11, 12)
/**
 * Nine of the ten chapters are enough for an unnamed page; the case with eight is not.
 */
const NINE = links(3, 4, 5, 6, 7, 8, 9, 10, 11)

test.each<[string, EpubSource, string | undefined]>([
  ['a page of links to nearly every chapter', withPage(NINE), chapter(2)],
  ['not one that is mostly text', withPage(ALL + 'Some more text. '.repeat(8)), undefined],
  ['not one that leaves chapters out', withPage(links(3, 4, 5, 6, 7, 8, 9, 10)), undefined],
  [
    'not one that the title page and the dedication stand on',
    withPage(`<h1>The Ferry</h1><p>by Ann Boatman</p><p>To all who wait for it on the other side</p>
      <p>${ALL}</p>`),
    undefined,
  ],
  ['one with a heading', withPage(`<h1>Table of Contents</h1><p>${ALL}</p>`), chapter(2)],
  [
    'a page that the package calls contents',
    { ...withPage('x'), guide: '<reference type="toc" href="text/chapter-2.xhtml"/>' },
    chapter(2),
  ],
  [
    'not a file that holds the contents among other things',
    { ...withPage('x'), guide: '<reference type="toc" href="text/chapter-2.xhtml#toc"/>' },
    undefined,
  ],
  [
    'not the title page',
    {
      ...withPage('x'),
      guide: `<reference type="toc" href="text/chapter-2.xhtml"/>
        <reference type="title-page" href="text/chapter-2.xhtml"/>`,
    },
    undefined,
  ],
])('takes out of the reading order %s', async (_, source, hidden) => {
  // The cases with too much text turn on proportion: the ten links hold about 102 characters, and
  // eight times the added sentence makes 128.
  const book = await openEpub(source)
  const taken = book.sections.filter(({ linear }) => linear === 'no')
  expect(taken.map(({ id, nuvikHiddenToc }) => [id, nuvikHiddenToc])).toEqual(
    hidden ? [[`OEBPS/text/${hidden}`, true]] : [],
  )
  // The first two files have no title and so no entry, which leaves ten, whether or not the page
  // was hidden.
  expect(book.toc?.length).toBe(10)
})

test('a page named as contents needs fewer of the chapters', async () => {
  // Eight of ten chapters and some 220 characters of text beside about 80 of links would rule out
  // an ordinary page. The name TOC_2 makes the difference.
  const source = withPage(`${links(3, 4, 5, 6, 7, 8, 9, 10)} ${'More text. '.repeat(20)}`)
  const changes = edited(source, PACKAGE, 'text/chapter-2.xhtml', 'text/TOC_2.xhtml')
  const page = 'OEBPS/text/TOC_2.xhtml'
  const body = `<html xmlns="http://www.w3.org/1999/xhtml"><body>${source.chapters[1]!.body}</body></html>`
  // The edit changes just the path in the manifest, so the page has to be added under its new
  // name.
  const book = await openEpub(source, { ...changes, [page]: body })
  expect([...book.resources.hiddenTocHrefs]).toEqual([page])
})

test('the navigation document is no page to read, and no entry leads into it', async () => {
  const source: EpubSource = {
    ...titled('One'),
    contents: [
      { title: 'Contents', href: 'nav.xhtml#top', children: [{ title: 'One' }] },
      { title: 'Start' },
    ],
  }
  // Puts the navigation document first in the reading order. It becomes non-linear but can still
  // be reached by a link.
  const inOrder = edited(source, PACKAGE, '<itemref', '<itemref idref="nav"/><itemref')
  const book = await openEpub(source, inOrder)
  expect(book.sections.map(({ linear }) => linear)).toEqual(['no', null])
  // The entry that leads into the navigation document goes together with its child One.
  expect(labels(book.toc)).toEqual(['Start'])
  expect(book.resolveHref('OEBPS/nav.xhtml')?.index).toBe(0)

  // When the navigation document is all there is to read, it stays linear, or the book would have
  // no page.
  const alone = await openEpub(source, edited(source, PACKAGE, 'idref="chapter-1"', 'idref="nav"'))
  expect(alone.sections.map(({ linear }) => linear)).toEqual([null])
})
