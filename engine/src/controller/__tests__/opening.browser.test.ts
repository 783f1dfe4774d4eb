/*
 * Opens small generated books in a reader frame and checks which messages the app gets, and in
 * which order, until the opening is over. Commands go in through `send`; `next` waits for a
 * message of one type and `all` lists those received so far, so most checks first wait for a late
 * message and then look back over the earlier ones. The tests for saved places use two frames in
 * turn: what the first reports on leaving becomes the start options of the second. The others
 * disturb an opening with a bad file, a new style, a page turn or a busy page count store.
 */
import { describe, expect, onTestFinished, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { buildMobi } from '../../../../tests/fixtures/mobi'
import {
  openInFrame,
  type ReaderFrame,
  startFrame,
  stopTimeouts,
} from '../../../../tests/fixtures/readerFrame'
import type { ReaderStyle } from '../../protocol'
import { openPageCountCache, savePageCounts } from '../../view/pageCountCache'

const TITLES = ['Morning', 'Noon', 'Evening']
/**
 * Forty long paragraphs make a chapter run over several pages, which the tests that turn pages or
 * jump need. The number in front of each, as in "Morning 7:", identifies the paragraph again after
 * a new layout.
 */
const paragraphs = (title: string) =>
  Array.from({ length: 40 }, (_, p) => `${title} ${p}: ${'some words of the day '.repeat(12)}`)
const body = (title: string) =>
  `<h1>${title}</h1>${paragraphs(title)
    .map((text) => `<p>${text}</p>`)
    .join('')}`

/**
 * The three books hold the same chapters under the same titles, so one set of expectations fits
 * all formats.
 */
const epub = new Blob([buildEpub({ chapters: TITLES.map((t) => ({ title: t, body: body(t) })) })])
const txt = new Blob(
  [JSON.stringify({ chapters: TITLES.map((t) => ({ title: t, paragraphs: paragraphs(t) })) })],
  { type: 'application/x-nuvik-txt' },
)
const mobi = new Blob([
  buildMobi({
    chapters: TITLES.map((title) => `<a place="${title}"/>${body(title)}`),
    contents: TITLES.map((title) => ({ title, place: title })),
  }),
])

/** Where the reader is, in words. */
function visibleText(reader: ReaderFrame): string {
  // Reads the range that the renderer currently exposes, so the result changes with each turn or
  // scroll. It must not be called before a chapter is laid out, because the range is taken to
  // exist.
  return reader.view().renderer.getExposureRange!()!.range.toString().trim()
}

test.each([
  ['EPUB', epub],
  ['text', txt],
  ['MOBI', mobi],
])('%s: opens at its start and tells the app what is in it', async (_, book) => {
  const reader = await openInFrame(book)
  await reader.next('onCurrentLocation')
  // A Set keeps the order in which its values first came. Repeated messages therefore drop out,
  // and the comparison below checks the order of first appearances.
  const opening = new Set(reader.messages.map(({ type }) => type))
  opening.delete('onPushState')
  // Comes with time, in the middle of a slow opening too.
  opening.delete('onVisibleText')
  expect([...opening]).toEqual([
    'readerReady',
    'onRelocated',
    'onLoadEnd',
    'onSetToc',
    'renderAnnotations',
    'onCurrentLocation',
  ])
  expect(reader.all('onRelocated')[0]).toMatchObject({ origin: 'load', chapterTitle: 'Morning' })
  const [toc] = reader.all('onSetToc')
  expect(toc!.map(({ label, level }) => [label, level])).toEqual(TITLES.map((t) => [t, 1]))
  // The chapters are about equally long, so they start near 0, 1/3 and 2/3 of the book. Times 3
  // and rounded that gives 0, 1 and 2, whatever small differences the titles make.
  const starts = toc!.map(({ startPercentage }) => Math.round(startPercentage! * 3))
  expect(starts).toEqual([0, 1, 2])
  expect(toc![2]!.startPage).toBeGreaterThan(toc![1]!.startPage)
  expect(visibleText(reader)).toMatch(/^Morning/)

  // So the view ends its count of the pages, which must not pass for reading.
  const view = reader.view()
  // The count is taken before the event is sent, so the poll below can only end with a report that
  // came after it. Without it the last report of the opening would pass as the answer.
  const reports = reader.all('onRelocated').length
  view.dispatchEvent(new CustomEvent('relocate', { detail: view.lastLocation }))
  await expect.poll(() => reader.all('onRelocated').length).toBeGreaterThan(reports)
  expect(reader.all('onRelocated').at(-1)!.origin).toBe('load')
})

test('chapters that share a file have places of their own in the contents', async () => {
  // One file holds both chapters. Only the `#noon` fragment in the second link tells them apart,
  // so their places have to come from the position of the anchor inside the file.
  const chapters = [{ body: `${body('Morning')}<h2 id="noon">Noon</h2>${body('Noon')}` }]
  const href = 'text/chapter-1.xhtml'
  const children = [
    { title: 'Morning', href },
    { title: 'Noon', href: `${href}#noon` },
  ]
  const reader = await openInFrame(
    new Blob([buildEpub({ chapters, contents: [{ title: 'The day', children }] })]),
  )
  // Takes the latest contents, since the list can be sent more than once, and puts the place of
  // the parent before those of its children.
  const places = () =>
    reader
      .all('onSetToc')
      .at(-1)
      ?.flatMap(({ startPercentage, subitems = [] }) => [
        startPercentage,
        ...subitems.map((entry) => entry.startPercentage?.toFixed(1)),
      ])
  // "The day" has no link and so no place: null. "Noon" begins after the first of two equally long
  // halves, hence 0.5 after rounding to one digit.
  await expect.poll(places).toEqual([null, '0.0', '0.5'])
})

describe('returns to the saved place', () => {
  const modes: Partial<ReaderStyle>[] = [
    { pageTurnStyle: 'slide' },
    { pageTurnStyle: 'card' },
    { pageTurnStyle: 'noAnimation', fontName: 'book', fontPath: null },
    { pageTurnStyle: 'scroll' },
  ]
  test.each(modes)('$pageTurnStyle', async (style) => {
    const first = await openInFrame(epub, { style })
    // The third entry is "Evening". Leaving from the last chapter makes sure that a reader which
    // simply opens at the start fails the test.
    const [, , href] = (await first.next('onSetToc')).map((entry) => entry.href)
    first.send('goToHref', href!)
    await expect.poll(() => first.all('onRelocated').at(-1)!.chapterTitle).toBe('Evening')
    // Reports also come for other reasons, so only the turn itself can tell when it is over.
    const view = first.view()
    // The jump lands on page 1 of the chapter and two turns lead to page 3, the number expected
    // below.
    await view.next()
    await view.next()
    // The frame's last report must have caught up with the view before it is saved. Otherwise
    // `left` could still describe a page that was passed on the way.
    await expect.poll(() => first.all('onRelocated').at(-1)!.cfi).toBe(view.lastLocation!.cfi)
    const text = visibleText(first)
    const left = first.all('onRelocated').at(-1)!
    expect(left).toMatchObject({ origin: 'user', chapterCurrentPage: 3 })

    const again = await openInFrame(epub, {
      style,
      initialCfi: left.cfi,
      initialScrollTop: left.scrollTop,
      initialFraction: left.chapterFraction,
    })
    // A saved scroll position exists only if `scrollTop` is not null, and then the place counts as
    // reached once `onLocationReady` has come.
    if (left.scrollTop !== null) await again.next('onLocationReady')
    const location = await again.next('onCurrentLocation')
    expect(location).toMatchObject({ cfi: left.cfi, chapterCurrentPage: left.chapterCurrentPage })
    expect(visibleText(again)).toBe(text)
    // Each report of the second opening has to be a "restore". A single "user" or "load" among
    // them would make the set larger or different.
    const origins = again.all('onRelocated').map(({ origin }) => origin)
    expect(new Set(origins)).toEqual(new Set(['restore']))
  })

  test('scrolled text that is set in another size by now', async () => {
    const first = await openInFrame(epub, { style: { pageTurnStyle: 'scroll', fontSize: 1.5 } })
    await first.next('onCurrentLocation')
    // Goes to 40% of the chapter, well away from its start and end, so that a wrong place after
    // the change of size shows other paragraphs.
    await first.view().renderer.scrollToAnchor!(0.4)
    const left = first.view().lastLocation!
    // The first paragraph label found in the visible text is the landmark. At size 1 instead of
    // 1.5 the text is shorter, so the saved `scrollTop` alone would lead too far down; the
    // paragraph must still be on screen.
    const [paragraph] = left.range!.toString().match(/Morning \d+:/)!

    const again = await openInFrame(epub, {
      style: { pageTurnStyle: 'scroll', fontSize: 1 },
      initialCfi: left.cfi,
      initialScrollTop: left.scrollTop,
      initialFraction: left.chapterFraction,
    })
    await again.next('onLocationReady')
    expect(visibleText(again)).toContain(paragraph)
  })
})

// Each row gives a file and a part of the error message it leads to. The comic book is a zip like
// any EPUB, so its type has to decide; the last row has the right type for a text but no chapters
// inside.
test.each<[string, string | Blob, string]>([
  ['an empty file', new Blob([]), 'File not found'],
  ['no book', new Blob(['Once upon a time']), 'File type not supported'],
  ['a PDF', new Blob(['%PDF-1.7 …']), 'PDF not supported in this lite build'],
  [
    'a comic book',
    new Blob([buildEpub({ chapters: [] })], { type: 'application/vnd.comicbook+zip' }),
    'CBZ/Comic not supported in this lite build',
  ],
  ["a stranger's URL", 'https://example.com/book.epub', 'The book does not come from this site'],
  ['a text without chapters', new Blob(['{}'], { type: txt.type }), 'The book is empty'],
])('%s: reports the error', async (_, book, message) => {
  const reader = startFrame(book)
  expect((await reader.next('onError')).message).toContain(message)
  expect(reader.all('onLoadEnd')).toEqual([])
})

test('a style that changes while the book opens is not lost', async () => {
  const reader = startFrame(epub)
  await reader.next('readerReady')
  // Sent between `readerReady` and `onLoadEnd`, while the first chapter is still on its way. The
  // size is a factor of 16px, so 2 must come out as 32px in the chapter's own document.
  reader.send('changeStyle', { fontSize: 2, backgroundColor: '#1a1a1a' })
  await reader.next('onLoadEnd')
  const { documentElement } = reader.chapter().doc
  expect(getComputedStyle(documentElement).fontSize).toBe('32px')
  expect((await reader.next('onStyleApplied')).backgroundColor).toBe('#1a1a1a')
})

test('importing only reads what the book says of itself', async () => {
  const reader = startFrame('/books/the-last-ferry.epub', { importing: true })
  const { title, cover } = await reader.next('onMetadata')
  expect(title).toBe('The Last Ferry')
  expect(cover).toMatch(/^data:image/)
  // The full list is compared, so a location, a contents list or an `onLoadEnd` during an import
  // would fail here.
  expect(reader.messages.map(({ type }) => type)).toEqual(['readerReady', 'onMetadata'])
})

test.each([
  ['a turn', { type: 'nextPage' }, 'Morning'],
  ['a jump', { type: 'goToHref', data: 'OEBPS/text/chapter-3.xhtml' }, 'Evening'],
])('%s while the first chapter loads does not end the opening', async (_, data, chapter) => {
  const reader = startFrame(epub)
  // Dispatched when the first chapter's frame appears: a posted message could come too early or too late.
  const send = () =>
    reader.window.dispatchEvent(new MessageEvent('message', { data, source: window }))
  // Looks for the chapter's iframe again and again by posting a message to itself: `port2` wakes
  // `port1`, which calls `watch`. Such messages are not held back like nested timers, so the frame
  // is noticed soon after it appears, and `send` then runs once.
  const watch = () => {
    const renderer = reader.window.reader?.view?.renderer
    if (renderer?.shadowRoot?.querySelector('iframe')) send()
    else channel.port2.postMessage(null)
  }
  const channel = new MessageChannel()
  // Closing the port ends the loop even if the frame never appears and the test fails.
  onTestFinished(() => channel.port1.close())
  channel.port1.onmessage = watch
  watch()
  await reader.next('onSetToc')
  await expect.poll(() => reader.all('onRelocated').at(-1)!.chapterTitle).toBe(chapter)
  // The command must neither end the opening a second time nor break it: exactly one `onLoadEnd`
  // and no error.
  expect([reader.all('onLoadEnd').length, reader.all('onError')]).toEqual([1, []])
})

// The last column is the key under which the counts are stored: the app's name if given, else the
// book's identifier, followed by the type size in pixels. A size of 1.25 gives 1.25 × 16 = 20px.
test.each([
  ['its own identifier', undefined, 1, 'counted_16px'],
  ["the app's name for it", 'book:7', 1, 'book:7_16px'],
  ['another type size', undefined, 1.25, 'counted_20px'],
])(
  'a book reopened under %s first reports the saved total, even when the storage is slow',
  async (_, pageCountKey, fontSize, id) => {
    const book = new Blob([
      buildEpub({
        identifier: 'counted',
        chapters: TITLES.map((title) => ({ body: body(title) })),
      }),
    ])
    const cache = await openPageCountCache()
    onTestFinished(() => cache.close())
    // Counts are stored for chapters 1 and 2 but not for chapter 0, which the reader lays out
    // itself.
    await savePageCounts(
      cache,
      id,
      900,
      new Map([
        [1, 400],
        [2, 400],
      ]),
    )
    const reader = startFrame(book, { pageCountKey, style: { fontSize } })
    // Reading waits for a running write, which is kept up until the first chapter is there.
    const store = cache.transaction('pageCache', 'readwrite').objectStore('pageCache')
    // An IndexedDB transaction stays open as long as its callbacks make new requests. Each `count`
    // therefore asks for the next one until the chapter's fonts are there and loaded; then no
    // request follows, the transaction ends and waiting reads can go on.
    const hold = () => {
      const frame = reader.window.reader?.view?.renderer.shadowRoot?.querySelector('iframe')
      if (!frame?.contentDocument?.fonts.size || frame.contentDocument.fonts.status !== 'loaded') {
        store.count().onsuccess = hold
      }
    }
    hold()
    await reader.next('readerReady')
    stopTimeouts(reader)
    const { bookTotalPages, chapterTotalPages } = await reader.next('onRelocated')
    // 400 + 400 from the store plus the measured pages of the open chapter: with 5 pages there,
    // 805.
    expect(bookTotalPages).toBe(800 + chapterTotalPages!)
  },
)
