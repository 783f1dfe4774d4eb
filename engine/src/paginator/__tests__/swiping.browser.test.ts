/*
 * Plays finger strokes, scrolling and taps against a book laid out in the browser and checks where
 * the paginator comes to rest. The tests open a book, jump to a known place, let it settle, move
 * the finger or scroll, and then read `page`, `start` or the last report. The local `swipe` joins
 * press, drag and release; tests that must step in between use `finger` directly. An extra page
 * lies at either end of a paginated chapter, so its text runs from page 1 to `pages - 2`.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { finger } from './finger'
import { openBook, prose, settled } from './openBook'

/**
 * Half of this, 190 px, decides for a finger that moves slowly: 260 px turn the page, 150 px do
 * not.
 */
const WIDTH = 380
type Point = [x: number, y: number]

/** Where a finger begins and ends, how it moves in between, and how many pages that turns. */
const swipes: [string, Point[], { rest?: boolean; steps?: number }, number][] = [
  [
    'slowly over more than half a page',
    [
      [350, 300],
      [90, 300],
    ],
    { rest: true },
    1,
  ],
  [
    'slowly over less than half a page',
    [
      [350, 300],
      [200, 300],
    ],
    { rest: true },
    0,
  ],
  [
    'a short flick',
    [
      [250, 300],
      [150, 300],
    ],
    { steps: 3 },
    1,
  ],
  [
    'a short flick back',
    [
      [150, 300],
      [250, 300],
    ],
    { steps: 3 },
    -1,
  ],
  [
    'far to the left, then a flick back',
    [
      [370, 300],
      [5, 300],
      [65, 300],
    ],
    { steps: 2 },
    0,
  ],
  [
    'up, then sideways',
    [
      [300, 300],
      [295, 200],
      [60, 200],
    ],
    {},
    0,
  ],
  ['a tap', [[300, 300]], {}, 0],
]

// The first point is the press and the others are drags, so a tap has none. In 'far to the left',
// the finger ends 305 px left of its start, more than half a page, yet nothing turns because the
// last stroke goes 60 px back. In 'up, then sideways', the first stroke goes 100 px up and 5
// across, and the 235 px sideways after it no longer count.
test.each(swipes)('%s', async (_, [start, ...rest], how, turned) => {
  const book = openBook([prose('a', 12)], { width: WIDTH })
  const { paginator } = book
  // The middle of the chapter leaves pages on both sides, so a turn either way stays within it.
  await paginator.goTo({ index: 0, anchor: 0.5 })
  await settled(book)
  const before = paginator.page
  await finger.down(start!)
  let last = start!
  for (const point of rest) {
    await finger.drag(last, point, how)
    last = point
  }
  await finger.up()
  await settled(book)
  expect(paginator.page - before).toBe(turned)
  // Ties the page number to the scroll position: the track must not rest between two pages.
  expect(paginator.start).toBe(paginator.page * WIDTH)
})

test('a swipe at the edge enters the next chapter, and back', async () => {
  const book = openBook([prose('a', 3), prose('b', 3)], { width: WIDTH })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0, anchor: 1 })
  await settled(book)
  await swipe([350, 300], [150, 300])
  await settled(book)
  expect(reports.at(-1)).toMatchObject({ index: 1, fraction: 0 })
  await swipe([150, 300], [350, 300])
  await settled(book)
  expect(reports.at(-1)!.index).toBe(0)
  // Going back enters a chapter at its end. With 5 pages, the text is on pages 1 to 3, and this
  // expects 3.
  expect(paginator.page).toBe(paginator.pages - 2)
})

// The finger moves against the way the text runs on: pages of vertical text follow downward, so it
// goes up; right-to-left pages follow to the left, so it goes right.
test.each([
  ['vertical text turns upward', 'html { writing-mode: vertical-rl }', [200, 550], [200, 80]],
  ['right-to-left text comes in from the left', 'html { direction: rtl }', [60, 300], [350, 300]],
] as [string, string, Point, Point][])('%s', async (_, css, from, to) => {
  const book = openBook([{ body: prose('a', 12), css }], { width: WIDTH })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  await swipe(from, to)
  await settled(book)
  expect(paginator.page).toBe(2)
  // `size` instead of `WIDTH`, since pages of vertical text follow each other along the height.
  // `start` grows forward in right-to-left text too.
  expect(paginator.start).toBe(2 * paginator.size)
  await swipe(to, from)
  await settled(book)
  expect(paginator.page).toBe(1)
})

// Scrolled text of the first kind runs on to the left, so the finger pulls right. The second has
// horizontal lines and runs down, so the finger pulls up.
test.each([
  ['vertical text', 'html { writing-mode: vertical-rl }', [100, 300], [300, 300]],
  ['right-to-left text', 'html { direction: rtl }', [200, 450], [200, 250]],
] as [string, string, Point, Point][])(
  'pulling on at the end of a scrolled chapter leads to the next, %s',
  async (_, css, from, to) => {
    const chapters = ['a', 'b'].map((name) => ({ body: prose(name, 9), css }))
    const book = openBook(chapters, { width: WIDTH, attributes: { flow: 'scrolled' } })
    const { paginator, reports } = book
    await paginator.goTo({ index: 0, anchor: 0.5 })
    await settled(book)
    // In the middle of the chapter this stroke may only scroll; the same one leads on further
    // below, once the end is reached.
    await swipe(from, to)
    await settled(book)
    expect(reports.at(-1)!.index).toBe(0)
    await paginator.goTo({ index: 0, anchor: 1 })
    await settled(book)
    await finger.down(from)
    await finger.drag(from, to, { steps: 3 })
    // A stroke that is broken off at the end, not released, must leave the chapter as it is.
    await finger.cancel()
    await settled(book, 30)
    expect(reports.at(-1)!.index).toBe(0)
    await swipe(from, to)
    await expect.poll(() => reports.at(-1)!.index).toBe(1)
    await settled(book)
    await swipe(to, from)
    await expect.poll(() => reports.at(-1)!.index).toBe(0)
    expect(paginator.start).toBeGreaterThan(0)
  },
)

test('pulling on leads past a few lines to a chapter of another direction', async () => {
  const last = { body: prose('c', 3), root: 'dir="rtl"' }
  const book = openBook([prose('a', 5), prose('b', 1, 4), last], {
    width: WIDTH,
    attributes: { flow: 'scrolled' },
  })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0 })
  // The short second chapter has to stand below the first before the scroll, or the end reached
  // would be that of the first alone.
  await expect.poll(() => paginator.getContents()).toHaveLength(2)
  await settled(book)
  paginator.scrollBy(0, 9999)
  await settled(book)
  // The last chapter is let go again once its direction is known.
  await expect.poll(() => book.holds).toEqual([1, 1, 0])
  // The first chapter is still the one reported here, so the stroke takes the reports from 0 to 2.
  expect(reports.at(-1)!.index).toBe(0)
  await swipe([200, 450], [200, 250])
  await expect.poll(() => reports.at(-1)!.index).toBe(2)
})

test('a wheel leaves the track on a page, in the next chapter too', async () => {
  const book = openBook([prose('a', 3), prose('b', 3)], { width: WIDTH })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  // From page 1 at 380 px, 120 px lead to 500, which is nearer to 380 than to 760, so the track
  // goes back. Then 250 px lead to 630, nearer to 760, which is page 2.
  for (const [way, page] of [
    [120, 1],
    [250, 2],
  ]) {
    paginator.scrollBy(way!, 0)
    await settled(book, 30)
    expect(paginator.start).toBe(page! * WIDTH)
  }
  paginator.scrollBy(9999, 0)
  await settled(book, 30)
  expect([reports.at(-1)!.index, paginator.page]).toEqual([1, 1])
})

test('an interrupted swipe still ends on a page, and is reported', async () => {
  const book = openBook([prose('a', 12)], { width: WIDTH })
  const { paginator, reports } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  await finger.down([350, 300])
  await finger.drag([350, 300], [60, 300], { steps: 3 })
  // Without this, the test would pass even if the drag had moved nothing and the cancel had
  // nothing to finish.
  expect(paginator.start % WIDTH).not.toBe(0)
  await finger.cancel()
  await settled(book)
  expect(paginator.start).toBe(2 * WIDTH)
  expect(reports.at(-1)!.range!.toString()).toBe(paginator.getExposureRange()!.range.toString())
})

test('a finger on a moving page stops it and takes it over', async () => {
  const book = openBook([prose('a', 12)], { width: WIDTH })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  // There is no wait between the swipes, so a press can meet a page that the swipe before has left
  // moving.
  for (let press = 0; press < 3; press++) await swipe([350, 300], [150, 300])
  await settled(book)
  expect(paginator.page).toBeGreaterThan(1)
  expect(paginator.start).toBe(paginator.page * WIDTH)
})

test('a stroke upward over a moving page lets it arrive', async () => {
  const book = openBook([prose('a', 12)], { width: WIDTH })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  await finger.down([350, 300])
  await finger.drag([350, 300], [150, 300])
  // Frames are given by hand: on a busy machine the page would arrive before the next touch.
  vi.useFakeTimers({ toFake: ['requestAnimationFrame'] })
  onTestFinished(() => void vi.useRealTimers())
  await finger.up()
  await vi.advanceTimersByTimeAsync(50)
  await finger.down([200, 400])
  // Runs the frame still queued on the fake clock, which would never come once the real one is
  // back.
  await vi.runOnlyPendingTimersAsync()
  vi.useRealTimers()
  // The page must still be midway, or the stroke upward would not cross a moving page.
  expect(paginator.start % WIDTH).not.toBe(0)
  await finger.drag([200, 400], [200, 200])
  await finger.up()
  await expect.poll(() => paginator.start % WIDTH).toBe(0)
})

test.each([
  ['classic mode', 'no-swipe'],
  ['selected text', 'selection'],
])('a drag moves nothing with %s', async (_, reason) => {
  const book = openBook([prose('a', 12)], { width: WIDTH })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  if (reason === 'no-swipe') paginator.setAttribute('no-swipe', '')
  else window.__nuvikCustomSel = { active: true }
  let moves = 0
  paginator.addEventListener('doctouchmove', () => moves++)
  await swipe([350, 300], [60, 300])
  // The browser's own answer to this one would be the page before.
  await swipe([60, 300], [350, 300])
  await settled(book)
  // This global outlives the paginator. It is cleared ahead of the check, so that a failure cannot
  // carry it into later tests.
  window.__nuvikCustomSel = undefined
  expect([paginator.page, moves]).toEqual([1, 0])
})

test.each([
  ['turns a page that is shown smaller, as a desktop site on a phone is', 0.42, 2],
  ['only looks around on a page that is zoomed in', 2, 1],
])('a flick %s', async (_, scale, page) => {
  const zoom = vi.spyOn(window.top!.visualViewport!, 'scale', 'get').mockReturnValue(scale)
  onTestFinished(() => zoom.mockRestore())
  const book = openBook([prose('a', 12)], { width: WIDTH })
  await book.paginator.goTo({ index: 0 })
  await settled(book)
  // These 100 px are less than half a page, so only their speed can turn it.
  await swipe([250, 300], [150, 300])
  await settled(book)
  expect(book.paginator.start).toBe(page * WIDTH)
})

test('a tap on a link within the chapter stays where the link has led', async () => {
  const book = openBook([prose('a', 30)], { width: WIDTH })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  await settled(book)
  // The click mostly comes before the next frame; this always does.
  paginator.addEventListener('doctouchend', () => paginator.goTo({ index: 0, anchor: 1 }))
  await finger.tap([200, 300])
  await settled(book)
  expect(paginator.page).toBe(paginator.pages - 2)
})

/**
 * Three steps without a rest make this a flick, so even 100 px turn a page. It does not wait for
 * the page to settle; callers do that where they need it.
 */
async function swipe(from: Point, to: Point): Promise<void> {
  await finger.down(from)
  await finger.drag(from, to, { steps: 3 })
  await finger.up()
}
