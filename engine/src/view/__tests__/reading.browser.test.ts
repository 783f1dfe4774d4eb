/*
 * Runs whole books through a real view in the browser: opening, turning pages, leaving, coming
 * back, following a note and tapping. The builders make one three-chapter story in several
 * formats, `open` puts it on the page in a view of fixed size, and the tests then read the view's
 * last reported location. Positions that settle later are polled instead of read once.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { MobiKind } from '../../../../tests/fixtures/mobi'
import { openEpub } from '../../epub/__tests__/openEpub'
import { type BookLink, type FootnoteEvents, FootnoteHandler } from '../../footnotes'
import { openMobi } from '../../mobi/__tests__/openMobi'
import type { EngineBook } from '../../shared/book'
import type { RendererEvents, ViewLocation } from '../../shared/renderer'
import { makeTxtBook, TXT_PAYLOAD_MIME } from '../../txt'
import { View, type ViewEvents } from '../../view'

/**
 * Every word names its chapter, paragraph and number, as in `Noon3.7`, so a few visible words are
 * enough to tell where the reader is.
 */
const CHAPTERS = ['Morning', 'Noon', 'Evening'].map((title) => ({
  title,
  paragraphs: Array.from({ length: 30 }, (_, paragraph) =>
    Array.from({ length: 50 }, (_, word) => `${title}${paragraph}.${word}`).join(' '),
  ),
}))

function txtBook(): Promise<EngineBook> {
  const payload = JSON.stringify({ title: 'A day', chapters: CHAPTERS })
  return makeTxtBook(new Blob([payload], { type: TXT_PAYLOAD_MIME }))
}

function epubBook(): Promise<EngineBook> {
  const chapters = CHAPTERS.map(({ title, paragraphs }) => ({
    title,
    body: `<h1>${title}</h1><p>First[^1] of all.</p><p>${paragraphs.join('</p><p>')}</p>`,
    notes: [`A note on the ${title.toLowerCase()}.`],
  }))
  return openEpub({ title: 'A day', chapters })
}

function mobiBook(kind: MobiKind): Promise<EngineBook> {
  const chapters = CHAPTERS.map(
    ({ title, paragraphs }) =>
      `<h1 place="${title}">${title}</h1><p>${paragraphs.join('</p><p>')}</p>`,
  )
  const links = CHAPTERS.map(({ title }) => `<a to="${title}">${title}</a>`)
  // KF8 gets its contents as a list of entries. The other kind has a paragraph of links put before
  // its first chapter, and the guide points to that paragraph as the contents.
  return kind === 'kf8'
    ? openMobi({ chapters, contents: CHAPTERS.map(({ title }) => ({ title, place: title })) }, kind)
    : openMobi({
        chapters: [`<p place="list">${links.join(' ')}</p>${chapters[0]}`, ...chapters.slice(1)],
        guide: [{ type: 'toc', title: 'Contents', place: 'list' }],
      })
}

/** Puts a view on the page and answers its renderer, as the reader page does. */
function arrange(view: View, flow: string): void {
  // With a fixed size, page counts do not depend on the size of the browser window.
  Object.assign(view.style, { position: 'fixed', inset: '0 auto auto 0' })
  Object.assign(view.style, { display: 'block', width: '390px', height: '700px' })
  document.body.append(view)
  onTestFinished(() => {
    view.close()
    view.remove()
  })
  const { renderer } = view
  renderer.addEventListener('prepare-view', (event) => {
    ;(event as CustomEvent<RendererEvents['prepare-view']>).detail.resolve()
  })
  const layout = { flow, gap: '8%', 'top-margin': '20px', 'bottom-margin': '40px' }
  for (const [name, value] of Object.entries(layout)) renderer.setAttribute(name, value)
}

async function open(book: EngineBook, flow: string, lastLocation?: string): Promise<View> {
  const view = new View()
  await view.open(book)
  arrange(view, flow)
  // This comes last because it shows the first page: by then the view is in the document, the flow
  // and margins are set and `prepare-view` has its listener.
  await view.init({ lastLocation })
  return view
}

const place = (view: View) => view.lastLocation as ViewLocation
const visibleText = (view: View) => place(view).range!.toString()
/**
 * Forty letters identify the top of a page and leave room for a new layout to break the page
 * elsewhere.
 */
const firstWords = (view: View) => visibleText(view).trim().slice(0, 40)

test.each([
  ['a text book', 'paginated', txtBook],
  ['a text book', 'scrolled', txtBook],
  ['an EPUB', 'paginated', epubBook],
  ['an EPUB', 'scrolled', epubBook],
  ['a MOBI book', 'paginated', () => mobiBook('mobi6')],
  ['a KF8 book', 'scrolled', () => mobiBook('kf8')],
])('%s is read, left and opened again, %s', async (_, flow, makeBook) => {
  const book = await makeBook()
  const view = await open(book, flow)
  expect(place(view)).toMatchObject({ tocItem: { label: 'Morning' }, bookCurrentPage: 1 })

  await view.goTo(book.toc![1]!.href!)
  expect(place(view)).toMatchObject({ tocItem: { label: 'Noon' }, section: { current: 1 } })
  await view.next()
  await view.next()
  // The chapter opens on its page 1, so two turns lead to page 3.
  await expect.poll(() => place(view).chapterLocation.current).toBe(3)
  const { cfi, bookCurrentPage, bookTotalPages } = place(view)
  // CFI steps count elements in even numbers, so `/4` is the second spine item, which is section
  // index 1.
  expect(cfi).toMatch(/^epubcfi\(\/6\/4!/)
  // The pages of the first chapter come before this one: page 3 of the second chapter is at least
  // page 4 of the book.
  expect(bookCurrentPage).toBeGreaterThan(3)
  expect(bookTotalPages).toBeGreaterThan(bookCurrentPage)

  // The book is built anew, so the saved CFI cannot lean on anything kept in the first book
  // object.
  const again = await open(await makeBook(), flow, cfi)
  expect(visibleText(again)).toContain(firstWords(view))

  await again.goToFraction(1)
  expect(place(again)).toMatchObject({ tocItem: { label: 'Evening' }, section: { current: 2 } })
  expect(again.renderer.atEnd).toBe(true)
  // The history holds the restored CFI and then the jump to the end, so one step back returns to
  // the CFI. `back` gives nothing to await, hence the polling.
  again.history.back()
  await expect.poll(() => visibleText(again)).toContain(firstWords(view))
})

test('the note behind a reference is shown by itself, and the book stays where it is', async () => {
  const book = await epubBook()
  const view = await open(book, 'paginated')
  const notes = new FootnoteHandler()
  let shown: FootnoteEvents['render'] | undefined
  notes.addEventListener('before-render', (event) => {
    const { view: window } = (event as CustomEvent<FootnoteEvents['before-render']>).detail
    arrange(window, 'scrolled')
  })
  notes.addEventListener('render', (event) => {
    shown = (event as CustomEvent<FootnoteEvents['render']>).detail
  })
  // The view follows a link itself unless a listener cancels this event. The check of the location
  // at the end of the test shows that the book did not move.
  view.addEventListener('link', (event) => {
    notes.handle(book, event as CustomEvent<BookLink>)
  })
  view.renderer.getContents()[0]!.doc.querySelector('a')!.click()
  await expect.poll(() => shown?.type).toBe('footnote')
  expect(shown!.view.renderer.getContents()[0]!.doc.body.textContent).toBe('A note on the morning.')
  expect(place(view)).toMatchObject({ section: { current: 0 }, bookCurrentPage: 1 })
})

test('pictures with a chapter of their own count as one page each', async () => {
  const text = `<p>${CHAPTERS[0]!.paragraphs.join('</p><p>')}</p>`
  const picture = '<p><img src="../a.png" alt=""/></p><p><a href="chapter-1.xhtml">back</a></p>'
  const chapters = [text, ...Array(30).fill(picture)].map((body) => ({ body }))
  const view = await open(await openEpub({ identifier: 'plates', chapters }), 'paginated')
  const { total } = place(view).chapterLocation
  // Each picture chapter must add exactly one page, although it also holds a line of text: a first
  // chapter of 12 pages would make 42 in all.
  await expect.poll(() => place(view).bookTotalPages).toBe(total + 30)
})

test('pages of a fixed size are turned, found again and tapped where they are shown', async () => {
  const book = await openEpub({
    page: { width: 780, height: 1000 },
    chapters: ['One', 'Two', 'Three'].map((title) => ({ title, body: `<p>${title}</p>` })),
  })
  const view = await open(book, 'paginated')
  expect(view.isFixedLayout).toBe(true)
  await view.next()
  await view.next()
  const { cfi } = place(view)
  expect(place(view)).toMatchObject({
    tocItem: { label: 'Three' },
    chapterLocation: { current: 1, total: 1 },
    bookCurrentPage: 3,
    bookTotalPages: 3,
  })

  const again = await open(book, 'paginated', cfi)
  expect(place(again)).toMatchObject({ cfi, section: { current: 2 } })
  const taps: ViewEvents['click-view'][] = []
  again.addEventListener('click-view', (event) => taps.push((event as CustomEvent).detail))
  // Other pages may be loaded as well, so the third is looked up by its index.
  const doc = again.renderer.getContents().find(({ index }) => index === 2)!.doc
  const { left, top, width } = doc.defaultView!.frameElement!.getBoundingClientRect()
  const tap = new MouseEvent('click', { clientX: 390, clientY: 0, bubbles: true })
  doc.querySelector('p')!.dispatchEvent(tap)
  // The tap is at 390 of a page 780 wide, which is the middle at whatever scale the page is shown.
  // In a frame shown 390 wide at the left edge, x would be 195. Nothing is awaited, so the event
  // has to arrive while the click is being dispatched.
  expect(taps).toEqual([{ x: left + width / 2, y: top, index: 2 }])
})
