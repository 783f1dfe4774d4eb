/*
 * Runs the fixed-layout renderer with real pages in a real browser, since sizes, focus and touches
 * can't be judged without one. One test goes through the whole view; the others build on openBook,
 * which makes the pages, a host of a chosen size and the probes. A test moves through the book and
 * then compares what the probes tell: where the page frames stand, which relocate events came, and
 * which pages are still held. Moves are awaited, while the effects of resizing and of real fingers
 * are polled for.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { inputPlace, tellBrowser } from '../../../tests/fixtures/tellBrowser'
import { waitFor } from '../../../tests/fixtures/waitFor'
import { openEpub } from '../epub/__tests__/openEpub'
import { FixedLayout } from '../fixed-layout'
import { finger } from '../paginator/__tests__/finger'
import type { EngineBook, EngineSection } from '../shared/book'
import { View } from '../view'
import { silentPicture } from './silentPicture'

/**
 * Two pages of 200 × 400 fit side by side here at full size and leave 100 px free on either side.
 */
const LANDSCAPE = [600, 400] as const
/**
 * Only 300 px wide, so pages are shown singly although they still belong to spreads.
 */
const PORTRAIT = [300, 400] as const

interface Page extends Partial<EngineSection> {
  head?: string
  body?: string
  broken?: boolean
}

/** A book of pages of 200 × 400 px that keeps count of the URLs it has given out. */
function openBook([width, height]: readonly [number, number], pages: Page[], book = {}) {
  const held = new Map<number, number>()
  // Loads less unloads for a page. A page that was let go stands at 0; a forgotten unload leaves
  // it above, and one unload too many puts it below.
  const count = (index: number, by: number) => held.set(index, (held.get(index) ?? 0) + by)
  const sections = pages.map(({ head, body = '', broken, ...page }, index): EngineSection => {
    const size = head ?? '<meta name="viewport" content="width=200, height=400"/>'
    // The index opens the body, so every page has some text of its own. The markup must be
    // well-formed XML, because the blob is typed as XHTML.
    const markup = `<html xmlns="http://www.w3.org/1999/xhtml"><head>${size}</head><body>${index}${body}</body></html>`
    const url = URL.createObjectURL(new Blob([markup], { type: 'application/xhtml+xml' }))
    return {
      ...page,
      load: async () => {
        // Throws before counting, so a damaged page never appears as held.
        if (broken) throw new Error('damaged')
        count(index, 1)
        return url
      },
      unload: () => count(index, -1),
    }
  })
  const renderer = new FixedLayout()
  renderer.open({ sections, rendition: {}, ...book } as EngineBook)
  const host = document.createElement('div')
  host.style.cssText = `width: ${width}px; height: ${height}px`
  host.append(renderer)
  document.body.append(host)
  // Runs after a failed test too, so no renderer is left in the page for the next one. A test may
  // have called destroy already, which makes a second call something the renderer has to bear.
  onTestFinished(() => {
    renderer.destroy()
    host.remove()
  })
  // The reason is undefined for a goTo and 'page' for a turn by next or prev.
  const reports: [string | undefined, number][] = []
  renderer.addEventListener('relocate', (event) => {
    const { reason, index } = (event as CustomEvent<{ reason?: string; index: number }>).detail
    reports.push([reason, index])
  })
  /** Pages on screen from left to right, with their places in the host. */
  const screen = () => {
    // Places are taken relative to the host, so they don't depend on where the host lies in the
    // test page.
    const origin = host.getBoundingClientRect()
    return renderer
      .getContents()
      .map(({ doc, index }) => {
        // The rectangle is the one after scaling. A page can reach its own frame element because a
        // blob URL shares the origin of the document that made it. Frames without a width are
        // dropped further down: they are loaded but not on screen.
        const box = doc.defaultView!.frameElement!.getBoundingClientRect()
        return [index, box.left - origin.left, box.top - origin.top, box.width, box.height]
      })
      .filter(([, , , boxWidth]) => boxWidth)
      .sort(([, a], [, b]) => a! - b!)
  }
  return { renderer, host, reports, screen, held }
}

// In the expected strings the first character is the left side and the second the right one, with
// a dash for an empty side; a single character is a centred page. So '-2' in the right-to-left
// book is page 2 alone on the right, where a spread of that book begins. '-0' is a first page that
// asked for the right side, after which pages 1 and 2 pair up.
test.each([
  ['pages pair up from left to right', {}, [{}, {}, {}, {}], ['01', '23']],
  ['or from right to left', { dir: 'rtl' }, [{}, {}, {}], ['10', '-2']],
  ['a page keeps the side it asks for', {}, [{ pageSpread: 'right' }, {}, {}], ['-0', '12']],
  [
    'and leaves no empty pages before it',
    {},
    [{ pageSpread: 'left' }, { pageSpread: 'left' }],
    ['0-', '1-'],
  ],
  [
    'centred pages stand alone, each of them',
    {},
    [{}, { pageSpread: 'center' }, { pageSpread: 'center' }, {}],
    ['0-', '1', '2', '3-'],
  ],
  ['pages outside the reading order are left out', {}, [{}, { linear: 'no' }, {}], ['02']],
  ['unless no pages pair', { rendition: { spread: 'none' } }, [{}, { linear: 'no' }], ['0', '1']],
] as [string, object, Page[], string[]][])('%s', (_, book, pages, expected) => {
  const { renderer } = openBook(LANDSCAPE, pages, book)
  const spreads: string[] = []
  for (const [page, section] of renderer.book!.sections.entries()) {
    const place = renderer.getSpreadOf(section)
    // A page outside the reading order has no place when pages pair, and so leaves no trace in the
    // strings.
    if (!place) continue
    const { index, side } = place
    if (side === 'center') spreads[index] = `${page}`
    else
      spreads[index] = (spreads[index] ?? '--').replace(/./g, (there, i) =>
        i === (side === 'left' ? 0 : 1) ? `${page}` : there,
      )
  }
  expect(spreads).toEqual(expected)
})

// Four pages make two spreads on the wide screen, so the end is reached after one turn; on the
// upright one it takes three.
test.each([
  ['both pages of a spread', LANDSCAPE, [false, true]],
  ['a page by itself', PORTRAIT, [false, false, false, true]],
] as const)('the book ends with its last page, seeing %s', async (_, screen, expected) => {
  const { renderer } = openBook(screen, [{}, {}, {}, {}])
  await renderer.goTo({ index: 0 })
  for (const isEnd of expected) {
    expect(renderer.atEnd).toBe(isEnd)
    // The last round calls next at the end of the book, which must resolve and not reject.
    await renderer.next()
  }
})

test('a spread fills the screen and is scaled as one', async () => {
  const { renderer, host, screen } = openBook(LANDSCAPE, [{}, {}])
  // Going to the right-hand page brings up its whole spread.
  await renderer.goTo({ index: 1 })
  expect(screen()).toEqual([
    [0, 100, 0, 200, 400],
    [1, 300, 0, 200, 400],
  ])
  // The page that was asked for comes first, whatever its side. Code that takes the first entry as
  // the current page relies on this order.
  expect(renderer.getContents().map(({ index }) => index)).toEqual([1, 0])
  host.style.height = '200px'
  // At half the height the scale is 0.5: pages of 100 × 200 make a spread 200 px wide, which
  // leaves (600 - 200) / 2 = 200 px to its left.
  await waitFor(() => expect(screen()[0]).toEqual([0, 200, 0, 100, 200]))
  host.style.cssText = 'width: 100px; height: 400px'
  // The host is now upright, so only page 1, the one last gone to, remains. The width limits the
  // scale to 100 / 200 = 0.5, and the page is centred with (400 - 200) / 2 = 100 px above it.
  await waitFor(() => expect(screen()).toEqual([[1, 0, 100, 100, 200]]))
})

test('on an upright screen pages turn one by one, however fast', async () => {
  const { renderer, screen, reports, held } = openBook(PORTRAIT, [{}, {}, {}, {}, {}])
  // Finds the page that receives key presses. The focus has to move along with each turn, or keys
  // would go to a page no longer on screen.
  const pageWithKeys = () => renderer.getContents().find(({ doc }) => doc.hasFocus())?.index
  await renderer.goTo({ index: 0 })
  renderer.getContents()[0]!.doc.defaultView!.focus()
  await renderer.next()
  expect(screen().map(([index]) => index)).toEqual([1])
  expect(pageWithKeys()).toBe(1)
  // Three turns without waiting in between must add up from page 1 to page 4, and the reports
  // below hold a single entry for them.
  await Promise.all([renderer.next(), renderer.next(), renderer.next()])
  expect(screen().map(([index]) => index)).toEqual([4])
  expect(pageWithKeys()).toBe(4)
  // Page 4 is the last, so this turn changes nothing and sends no report; the prev after it leads
  // to page 3.
  await renderer.next()
  await renderer.prev()
  expect(reports).toEqual([
    [undefined, 0],
    ['page', 1],
    ['page', 4],
    ['page', 3],
  ])
  await renderer.goTo({ index: 2 })
  expect(reports.at(-1)).toEqual([undefined, 2])
  // Page 3 is held though only page 2 is visible, because the two form one spread. The pages of
  // the other spreads have been given back.
  expect([...held].filter(([, count]) => count > 0)).toEqual([
    [2, 1],
    [3, 1],
  ])
  renderer.destroy()
  // Zero for each page means that every load was matched by exactly one unload.
  await waitFor(() => expect([...held.values()].every((count) => count === 0)).toBe(true))
})

// The drag also moves 60 px down. With 100 px sideways it is still a turn; with 20 px sideways it
// isn't.
test.each([
  ['a finger to the left turns on', {}, [200, 100], 1],
  ['and to the right in a book that runs that way', { dir: 'rtl' }, [100, 200], 1],
  ['a finger down the page turns nothing', {}, [200, 180], 0],
] as const)('%s', async (_, book, [from, to], expected) => {
  const { renderer, screen } = openBook(PORTRAIT, [{}, {}, {}], book)
  const swipe = async (start: number, end: number) => {
    await finger.down([start, 100])
    await finger.drag([start, 100], [end, 160])
    await finger.up()
  }
  await renderer.goTo({ index: 0 })
  await swipe(from, to)
  await waitFor(() => expect(screen().map(([index]) => index)).toEqual([expected]))
  // The same path backwards must undo the turn, which shows that both directions work in either
  // kind of book.
  await swipe(to, from)
  await waitFor(() => expect(screen().map(([index]) => index)).toEqual([0]))
  renderer.setAttribute('no-swipe', '')
  await swipe(from, to)
  expect(screen().map(([index]) => index)).toEqual([0])
})

test('two fingers that spread over both pages turn nothing', async () => {
  const { renderer } = openBook(LANDSCAPE, [{}, {}, {}, {}])
  await renderer.goTo({ index: 0 })
  // The page that runs the tests must not be zoomed.
  for (const { doc } of renderer.getContents()) {
    // The listener must not be passive, since browsers ignore preventDefault in a passive one.
    doc.addEventListener('touchmove', (event) => event.preventDefault(), { passive: false })
  }
  const touch = (type: string, ...xs: number[]) =>
    tellBrowser('Input.dispatchTouchEvent', {
      type,
      touchPoints: xs.map((x) => inputPlace([x, 100])),
    })
  await touch('touchStart', 180)
  // The pages meet at x = 300, so one finger is on the left page and the other on the right. Each
  // of them alone travels 100 px sideways, as far as a swipe that turns.
  await touch('touchStart', 180, 420)
  for (const way of [20, 60, 100]) await touch('touchMove', 180 - way, 420 + way)
  await touch('touchEnd')
  // Four pages make two spreads here, so a turn forward would have reached the end.
  expect(renderer.atEnd).toBe(false)
})

test('an unsteady finger still taps', async () => {
  const { renderer } = openBook(PORTRAIT, [{}, {}])
  await renderer.goTo({ index: 0 })
  const [{ doc }] = renderer.getContents() as [{ doc: Document }]
  const moves: boolean[] = []
  // Records the state at the moment this listener runs, so a true shows that the renderer's
  // handler came before it.
  doc.addEventListener('touchmove', (event) => moves.push(event.defaultPrevented))
  const touch = (name: string, x: number) => {
    const point = new Touch({ identifier: 1, target: doc.body, screenX: x, screenY: 100 })
    const touches = name === 'touchend' ? [] : [point]
    const init = { touches, changedTouches: [point], bubbles: true, cancelable: true }
    doc.body.dispatchEvent(new TouchEvent(name, init))
  }
  touch('touchstart', 100)
  for (const x of [103, 97, 90]) touch('touchmove', x)
  touch('touchend', 90)
  // Moves of 3 px to either side are left to the browser. At 10 px the renderer claims the touch,
  // but that is too short to turn the page.
  expect(moves).toEqual([false, false, true])
  expect(renderer.index).toBe(0)
})

// The host is 600 × 400. A page of 300 × 150 is doubled to 600 × 300, limited by the width. The
// viewport `device-width` gives no number, so the fall-back applies, whose sides are as one to
// two.
test.each([
  ['its own words', '<meta name="viewport" content="width = 300; height=150"/>', {}, [600, 300]],
  ['the size of the book', '<title/>', { viewport: 'width=300, height=150' }, [600, 300]],
  ['the fall-back', '<meta name="viewport" content="width=device-width"/>', {}, [200, 400]],
])('a page takes its size from %s', async (_, head, rendition, size) => {
  const book = { rendition: { spread: 'none', ...rendition } }
  const { renderer, screen } = openBook(LANDSCAPE, [{ head }], book)
  await renderer.goTo({ index: 0 })
  expect(screen()[0]?.slice(3)).toEqual(size)
})

test('a damaged page does not trap the reader', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const pages = [{}, { broken: true }, {}]
  const { renderer, screen, reports } = openBook(LANDSCAPE, pages, {
    rendition: { spread: 'none' },
  })
  await renderer.goTo({ index: 0 })
  // A direct jump reports the failure and leaves page 0 on screen and as the current place;
  // otherwise the next turn would lead to page 2.
  await expect(renderer.goTo({ index: 1 })).rejects.toThrow()
  expect(screen().map(([index]) => index)).toEqual([0])
  // A turn, unlike a jump, resolves on the damaged page and reports it as reached. That lets the
  // second turn go on to page 2.
  await renderer.next()
  await renderer.next()
  expect(screen().map(([index]) => index)).toEqual([2])
  expect(reports).toEqual([
    [undefined, 0],
    ['page', 1],
    ['page', 2],
  ])
})

test('a picture from the web that never arrives keeps no page away', async () => {
  const { renderer, screen } = openBook(LANDSCAPE, [{ body: await silentPicture() }, {}])
  // Has to resolve while the picture is still pending, or the test would run out of time.
  await renderer.goTo({ index: 0 })
  expect(screen().map(([index]) => index)).toEqual([0, 1])
})

test('a picture book is read in the view, and its taps land where they were made', async () => {
  const chapters = ['One', 'Two', 'Three'].map((title) => ({ title, body: `<p>${title}</p>` }))
  const view = new View()
  Object.assign(view.style, { display: 'block', width: '300px', height: '500px' })
  document.body.append(view)
  onTestFinished(() => {
    view.close()
    view.remove()
  })
  // A page of 600 × 800 in a view of 300 × 500 is scaled by 0.5 to 300 × 400, with 50 px free
  // above and below.
  await view.open(await openEpub({ chapters, page: { width: 600, height: 800 } }))
  await view.init({})
  await view.next()
  expect(view.lastLocation).toMatchObject({ section: { current: 1 }, tocItem: { label: 'Two' } })

  const taps: unknown[] = []
  view.addEventListener('click-view', (event) => taps.push((event as CustomEvent).detail))
  const [{ doc } = {}] = view.renderer.getContents()
  const place = { clientX: 100, clientY: 60, bubbles: true }
  doc!.querySelector('p')!.dispatchEvent(new MouseEvent('click', place))
  const { left, top } = view.getBoundingClientRect()
  // The click at (100, 60) within the page is halved to (50, 30), then moved by the place of the
  // view and the 50 px above the page.
  expect(taps).toEqual([{ x: left + 50, y: top + 50 + 30, index: 1 }])

  // The place must survive as a CFI: after a jump to the start it has to lead back to the same
  // page.
  const { cfi } = view.lastLocation!
  await view.goTo(0)
  await view.goTo(cfi)
  expect(view.lastLocation).toMatchObject({ section: { current: 1 } })
})
