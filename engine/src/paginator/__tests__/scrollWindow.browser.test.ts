/*
 * Checks the scrolled flow, in which neighbouring chapters are joined into one strip and load
 * while the reader moves. Chapters that arrive or change size above the screen must not shift the
 * text on it. Positions are compared in two ways: as the reported chapter index with its
 * `scrollTop`, which is negative above the start of that chapter, and as the height of a marked
 * line on screen, which `topLine` picks and `lineAt` measures again later. Delays on single
 * chapters force the order of loading.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { RendererLocation } from '../../shared/renderer'
import { type OpenBook, openBook, prose, restyle, settled } from './openBook'

const scrolled = { attributes: { flow: 'scrolled', 'top-margin': '0px' } }
/**
 * The underscore keeps the words of different chapters apart. Without it, paragraph 10 of chapter
 * 1 and paragraph 0 of chapter 11 would both begin with `c110.`.
 */
const book = (count: number, paragraphs = 12) =>
  Array.from({ length: count }, (_, i) => prose(`c${i}_`, paragraphs))

test.each([
  ['forward', 0, 90, 0],
  ['backward', 11, -90, 0],
  ['forward, faster than chapters load', 0, 90, 300],
  ['backward, faster than chapters load', 11, -90, 300],
])('the whole book scrolls by without a jump, %s', async (_, first, step, delay) => {
  const chapters = book(12, 3).map((body) => ({ body, delay }))
  const opened = openBook(chapters, scrolled)
  const { paginator, reports } = opened
  const container = paginator.shadowRoot!.getElementById('container')!
  // `first && 1` gives 0 for chapter 0 and 1 for chapter 11, so the way back starts at the very
  // end of the book.
  await paginator.goTo({ index: first, anchor: first && 1 })
  await settled(opened)
  const isOver = () => (step > 0 ? paginator.atEnd : paginator.atStart)
  let mark = topLine(opened)
  let most = 0
  for (let steps = 0; !isOver(); steps++) {
    paginator.scrollBy(0, step)
    await new Promise(requestAnimationFrame)
    // The sign makes movement in the direction of scrolling positive both ways. A step of 90 px
    // may show as up to 91 for rounding, and as less, down to 0, where the strip ends for now
    // because a chapter is still loading. A negative value means that the text jumped against the
    // scrolling.
    const moved = (mark.y - lineAt(mark)) * Math.sign(step)
    expect(moved, `step ${steps}`).toBeLessThanOrEqual(91)
    expect(moved, `step ${steps}`).toBeGreaterThanOrEqual(0)
    mark = topLine(opened)
    most = Math.max(most, container.childElementCount)
  }
  expect(isOver()).toBe(true)
  const visited = [...new Set(reports.map((report) => report.index))]
  expect(visited).toHaveLength(12)
  // Multiplying by `step` turns the order round for the way back, where the chapters have to
  // appear from 11 down to 0.
  expect(visited, 'in order').toEqual([...visited].sort((a, b) => (a - b) * step))
  expect(most, 'chapters in memory').toBeLessThanOrEqual(8)
})

test.each([
  ['within a chapter', 333],
  ['with the end of the chapter above, which loads last', -83],
])('a saved position opens to the same pixel ten times in a row, %s', async (_, scrollTop) => {
  const chapters = book(5, 2).map((body, index) => ({ body, delay: index === 1 ? 200 : 0 }))
  // The wait for the chapter above gives up by this clock.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  // Runs even if an assertion fails; otherwise later tests would go on with a clock that stands
  // still.
  onTestFinished(() => clock.mockRestore())
  let saved: Pick<RendererLocation, 'index' | 'scrollTop'> = { index: 2, scrollTop }
  for (let opening = 0; opening < 10; opening++) {
    const opened = openBook(chapters, scrolled)
    const { paginator, reports, events } = opened
    await paginator.goTo({ index: saved.index })
    paginator.setScrollPosition(saved.scrollTop!)
    await expect.poll(() => events).toContain('location-ready')
    await settled(opened, 30)
    // The next opening starts from what this one reported, as a reader's saved position would.
    saved = reports.at(-1)!
    expect(saved).toMatchObject({ index: 2, scrollTop })
    // Only one book is open at a time this way. `openBook` destroys each of them again when the
    // test finishes, so `destroy` has to bear a second call.
    paginator.destroy()
  }
})

test('a book that opens on the blank end of a chapter goes on with the text below', async () => {
  const opened = openBook(book(3), scrolled)
  const { paginator, reports } = opened
  await paginator.goTo({ index: 0 })
  const blank = 30
  // 30 px before the end of chapter 0 is the same spot as 30 px above the start of chapter 1. Only
  // blank space is left of chapter 0 there, so the report has to name chapter 1, with -30.
  paginator.setScrollPosition(paginator.viewSize - blank)
  await expect.poll(() => reports.at(-1)).toMatchObject({ index: 1, scrollTop: -blank })
  await settled(opened)
  expect(reports.at(-1)).toMatchObject({ index: 1, scrollTop: -blank })
  expect(reports.at(-1)!.range!.toString()).toMatch(/^\s*c1_/)
})

test('a page turn ends the wait for a saved position', async () => {
  const chapters = book(3, 4).map((body, index) => ({ body, delay: index === 0 ? 1000 : 0 }))
  const opened = openBook(chapters, scrolled)
  const { paginator, reports } = opened
  await paginator.goTo({ index: 1 })
  // This position needs the end of chapter 0, which takes a second to load, so it is still pending
  // when the page is turned.
  paginator.setScrollPosition(-83)
  await paginator.next()
  // Two lines of the last screen are repeated.
  const next = { index: 1, scrollTop: paginator.size - 2 * 24 }
  expect(reports.at(-1)).toMatchObject(next)
  // Chapter 0 arrives during this wait. The pending -83 must not be applied any more, nor may the
  // new chapter push the text down.
  await settled(opened, 80)
  expect(reports.at(-1)).toMatchObject(next)
})

interface Line {
  y: number
  node: Text
  frame: Element
}

/** The first line of text on screen. */
function topLine({ paginator }: OpenBook): Line {
  const screen = paginator.getBoundingClientRect()
  for (const { doc } of paginator.getContents()) {
    const frame = doc.defaultView!.frameElement!
    for (const p of doc.querySelectorAll('p')) {
      const line = { y: 0, node: p.firstChild as Text, frame }
      line.y = lineAt(line)
      // The 100 px keep the mark on screen during a scroll test: after a step of 90 px forward it
      // is still at least 10 px below the top edge.
      if (line.y >= screen.top + 100 && line.y < screen.bottom) return line
    }
  }
  throw new Error('no text on screen')
}

function lineAt({ node, frame }: Line): number {
  const range = node.ownerDocument.createRange()
  range.setStart(node, 0)
  range.setEnd(node, 1)
  return frame.getBoundingClientRect().top + range.getBoundingClientRect().top
}

test('a chapter above whose styles depend on the shape of its frame moves no text', async () => {
  // The rule depends on the frame's own shape: once the frame is taller than wide, letters grow
  // from 16 to 20 px and the chapter needs yet more height. Chapter 1 below must keep its offset
  // through all of this.
  const css = '@media (orientation: portrait) { p { font-size: 20px } }'
  const book = openBook([{ body: prose('a', 10), css }, prose('b', 10)], {
    attributes: { flow: 'scrolled' },
  })
  const { paginator, reports, events } = book
  await paginator.goTo({ index: 1, anchor: 0.5 })
  const { scrollTop } = reports.at(-1)!
  await expect.poll(() => events).toContain('preview-load')
  await settled(book)
  expect(reports.at(-1)).toMatchObject({ index: 1, scrollTop })
})

test.each([
  ['a larger font', 22, -80],
  ['a smaller font', 12, -80],
  ['a smaller font that brings the chapter above to the reading point', 12, -145],
])('%s keeps the place near the start of a chapter', async (_, size, scrollTop) => {
  // The padding follows the font size: 6em are 96 px at 16 px, 132 at 22 and 72 at 12. Keeping
  // only the distance to the chapter's start would thus move the first lines by 36 or 24 px, more
  // than the 10 allowed below.
  const chapters = book(2).map((body) => ({ body, css: 'body { padding-top: 6em }' }))
  const opened = openBook(chapters, scrolled)
  const { paginator, reports, events } = opened
  await paginator.goTo({ index: 1 })
  await expect.poll(() => events).toContain('preview-load')
  paginator.scrollBy(0, scrollTop)
  await expect.poll(() => reports.at(-1)).toMatchObject({ index: 1, scrollTop })
  const line = topLine(opened)
  restyle(opened, `body { font-size: ${size}px }`)
  await settled(opened)
  expect(Math.abs(lineAt(line) - line.y)).toBeLessThan(10)
})

test('new side margins reach the chapter that they bring to the reading point', async () => {
  const opened = openBook([prose('a', 6), prose('b', 12)], scrolled)
  const { paginator, reports, events } = opened
  paginator.setAttribute('gap', '40%')
  await paginator.goTo({ index: 0 })
  await expect.poll(() => events).toContain('preview-load')
  // In longer lines the rest of the chapter takes less room.
  const scrollTop = paginator.viewSize - 155
  paginator.scrollBy(0, scrollTop)
  await expect.poll(() => reports.at(-1)).toMatchObject({ index: 0, scrollTop })
  paginator.setAttribute('gap', '0%')
  await settled(opened)
  // Both chapters must have the full 400 px, including the one that was not at the reading point
  // when the margins changed.
  expect(paginator.getContents().map(({ doc }) => doc.body.clientWidth)).toEqual([400, 400])
})

test('scrolling leads back through a chapter outside the reading order', async () => {
  const notes = { body: prose('n', 3), linear: 'no' as const }
  const opened = openBook([prose('a', 12), notes, prose('b', 12)], scrolled)
  const { paginator, reports } = opened
  await paginator.goTo({ index: 1 })
  await expect.poll(() => paginator.getContents()).toHaveLength(3)
  const way = paginator.viewSize
  paginator.scrollBy(0, way)
  await expect.poll(() => reports.at(-1)!.index).toBe(2)
  // Goes back over the notes and one screen more, which ends in chapter 0.
  paginator.scrollBy(0, -way - paginator.size)
  await expect.poll(() => reports.at(-1)!.index).toBe(0)
})

test('a short chapter that is asked for begins at the top of the screen', async () => {
  const opened = openBook([prose('a', 12), '<h1>Part Two</h1>', prose('b', 12)], scrolled)
  await opened.paginator.goTo({ index: 0 })
  await settled(opened)
  await opened.paginator.goTo({ index: 1 })
  await settled(opened)
  expect(opened.reports.at(-1)).toMatchObject({ index: 1, scrollTop: 0 })
})

test('a short last chapter is reached at the foot of the strip, its neighbour when asked for', async () => {
  const opened = openBook([prose('a', 12), prose('b', 1), prose('c', 1)], scrolled)
  const { paginator, reports } = opened
  await paginator.goTo({ index: 0 })
  await settled(opened)
  expect(reports.at(-1)).toMatchObject({ index: 0, end: { index: 0 } })
  paginator.scrollBy(0, 99_999)
  await settled(opened)
  // The first scroll stops at the end of the chapters loaded so far; the second reaches those that
  // joined since.
  paginator.scrollBy(0, 99_999)
  await settled(opened)
  expect(reports.at(-1)).toMatchObject({ index: 2, end: { index: 2, fraction: 1 } })
  await paginator.goTo({ index: 1 })
  await settled(opened)
  // The end of the book is on screen both times, so the reported chapter depends on whether the
  // reader scrolled there or asked for chapter 1.
  expect(reports.at(-1)).toMatchObject({ index: 1, end: { index: 2, fraction: 1 } })
})
