/*
 * Opens chapters whose markup or styles fight against being cut into pages, and measures in a real
 * browser where their parts end up. Most tests go through one helper that shows a single chapter
 * on a screen 380 wide, so that a new page begins every 380 pixels in the chapter's own
 * coordinates. Tables and formulas that are too wide may scroll by themselves, which is why
 * fingers and marks are tried on them too.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { Overlayer } from '../../overlayer'
import type { RendererEvents } from '../../shared/renderer'
import { finger } from './finger'
import { openBook, prose, resize, settled } from './openBook'

/**
 * Returns only after the book has settled, since the tests measure places straight away.
 */
async function show(body: string, css = '') {
  const book = openBook([{ body, css }], { width: 380 })
  await book.paginator.goTo({ index: 0 })
  await settled(book)
  return { book, doc: book.paginator.getContents()[0]!.doc }
}

test('a width query sees the screen, not the frame with all its pages', async () => {
  const css = '@media (max-width: 480px) { p { margin-top: 0; padding-top: 400px } }'
  const { book, doc } = await show('<p>One</p><p>Two</p>', css)
  expect(getComputedStyle(doc.querySelector('p')!).paddingTop).toBe('400px')
  // The count includes one page before and one after the text, so 4 means two pages of text, one
  // for each tall paragraph.
  expect(book.paginator.pages).toBe(4)
})

test('lengths that count from the screen follow it', async () => {
  const { book, doc } = await show('<div>Text</div>', 'div { height: 50vh }')
  const height = () => doc.querySelector('div')!.offsetHeight
  // The window and the book get different heights, 400 and 300, so that the 200 expected below can
  // only be half of the window.
  await page.viewport(800, 400)
  resize(book, 380, 300)
  await expect.poll(height).toBe(200)
  await page.viewport(400, 800)
  resize(book, 380, 600)
  await expect.poll(height).toBe(400)
})

test.each([
  ['short lines without hyphens', 'some words', 380, 'start'],
  ['long lines', 'some words', 640, 'justify'],
  ['lines that end anywhere', '一些文字', 380, 'justify'],
])('a page knows how to align %s', async (_, text, width, alignment) => {
  const body = `<p>${text}</p>`
  // A language for which no browser has rules.
  const css = 'p { text-align: justify }'
  const book = openBook([{ body, css, root: 'lang="tlh"' }], { width })
  await book.paginator.goTo({ index: 0 })
  const paragraph = book.paginator.getContents()[0]!.doc.querySelector('p')!
  expect(getComputedStyle(paragraph).textAlign).toBe(alignment)
})

test('a style sheet that cannot be read leaves the viewport lengths of the others to be fixed', async () => {
  const link = '<link rel="stylesheet" href="http://127.0.0.1:9/gone.css"/>'
  const { doc } = await show(`${link}<div>Text</div>`, 'div { height: 50dvh }')
  expect(doc.querySelector('div')!.offsetHeight).toBe(innerHeight / 2)
})

test.each([
  ['a body with a least width', 'body { min-width: 33em }'],
  ['a wide block behind a margin', '.box { width: 28em; margin: 0 10% }'],
  ['a full width with padding', '.box { width: 100%; padding: 0 2em }'],
  ['a block pulled into the margin', '.box { margin: 0 -3em }'],
  ['lines that must not be broken', '.box { white-space: nowrap }'],
  [
    'one pulled further than the box around it',
    'body > div { margin: 1em } .box { margin: 0 -2em }',
  ],
])('%s stays in its column', async (_, css) => {
  const { doc } = await show(`<div><div class="box">${prose('a', 9)}</div></div>`, css)
  // The body is broken over the columns and has a rectangle in each; the first gives the left edge
  // and the width of a column.
  const { left, width } = doc.body.getClientRects()[0]!
  const lines = doc.createRange()
  lines.selectNodeContents(doc.querySelector('.box')!)
  for (const line of lines.getClientRects()) {
    // Brings a line from any page back to the first: 780 with a body at 20 gives 760 % 380 = 0. A
    // line pulled left out of a later column comes out near 380 instead and fails the check of its
    // right end.
    const start = (line.left - left) % 380
    expect(start).toBeGreaterThan(-1)
    expect(start + line.width).toBeLessThan(width + 1)
  }
})

test.each([
  ['a poem', `<div class="placed" style="top: 50px; left: 20px">A poem</div>${prose('b', 1)}`],
  [
    'a page number',
    `<p>Some <span class="placed" style="left: 92%">[12]</span> ${prose('b', 1)}</p>`,
  ],
])(
  '%s placed on the printed page stands beside its neighbours, on none of them',
  async (_, body) => {
    const { doc } = await show(
      `${prose('a', 9)}<section>${body}</section>`,
      '.placed { position: absolute }',
    )
    const placed = doc.querySelector('.placed')!.getBoundingClientRect()
    const lines = doc.createRange()
    lines.selectNodeContents(doc.querySelector('#b0')!)
    const [next] = lines.getClientRects()
    // Dividing by the page width gives the page, which must be the same for the placed element and
    // the text after it.
    expect(Math.floor(placed.left / 380)).toBe(Math.floor(next!.left / 380))
    // Strict comparisons let boxes touch without counting as covered.
    const covered = [...lines.getClientRects()].filter(
      ({ left, right, top, bottom }) =>
        left < placed.right && right > placed.left && top < placed.bottom && bottom > placed.top,
    )
    expect(covered).toEqual([])
  },
)

const table = (columns: number) =>
  `<table><tr>${'<td>unbreakable</td>'.repeat(columns)}</tr></table>`
const formula = (terms: number, display: string) =>
  `<math xmlns="http://www.w3.org/1998/Math/MathML" display="${display}"><mrow>${'<mi>x</mi><mo>+</mo>'.repeat(terms)}</mrow></math>`

test.each([
  ['a table a little too wide', table(4), false],
  ['a table far too wide', table(12), true],
  ['a formula of its own', formula(60, 'block'), true],
  ['a formula behind an indent', `<p style="text-indent: 2em">${formula(60, 'inline')}</p>`, true],
])('%s stays on its page', async (_, markup, scrolls) => {
  const { book, doc } = await show(markup)
  const block = doc.querySelector('table, math')!
  // One page of text and the two around it: a block that stuck out would have added more.
  expect(book.paginator.pages).toBe(3)
  expect(block.getBoundingClientRect().right).toBeLessThan(
    doc.body.getBoundingClientRect().right + 1,
  )
  // The browser limits the value to what can be scrolled, so reading it back as 0 means that the
  // block fits.
  block.scrollLeft = 50
  expect(block.scrollLeft > 0).toBe(scrolls)
})

test('a long wide table goes on over the pages, with its numbers in one piece', async () => {
  const row = `<tr>${'<td>unbreakable</td>'.repeat(7)}<td>1789</td></tr>`
  const { book, doc } = await show(`<table>${row.repeat(70)}</table>`)
  expect(book.paginator.pages).toBeGreaterThan(6)
  expect(doc.querySelector('table')!.scrollWidth).toBeLessThanOrEqual(doc.body.clientWidth)
  const number = doc.createRange()
  number.selectNodeContents(doc.querySelector('td:last-child')!)
  // A number broken over two lines or pages would have a rectangle for each piece.
  expect(number.getClientRects()).toHaveLength(1)
})

test.each([
  ['gets smaller type', 44, 1],
  ['is wrapped when it would get too small', 90, 3],
])('preformatted text %s', async (_, length, lines) => {
  // The repeat count is cut to a whole number, so 44 gives 5 groups or 40 characters, and 90 gives
  // 11 groups or 88.
  const { doc } = await show(
    `<pre>${'1234567 '.repeat(length / 8)}</pre>`,
    'pre { white-space: pre-wrap }',
  )
  const text = doc.createRange()
  text.selectNodeContents(doc.querySelector('pre')!)
  // Rectangles on one line share their top, so the distinct tops count the lines.
  const tops = new Set([...text.getClientRects()].map(({ top }) => top))
  expect(tops.size).toBe(lines)
})

test('a swipe over a wide table scrolls it instead of turning the page', async () => {
  const { book, doc } = await show(table(30) + prose('a', 9))
  // A little below the cell's upper edge, so that the finger surely lands on the table.
  const y = doc.querySelector('td')!.getBoundingClientRect().top + 10
  await finger.down([330, y])
  await finger.drag([330, y], [60, y])
  await finger.up()
  await settled(book)
  await expect.poll(() => doc.querySelector('table')!.scrollLeft).toBeGreaterThan(100)
  expect(book.paginator.page).toBe(1)
})

test('marks follow a table that scrolls by itself, and show no further than it', async () => {
  const book = openBook([table(30)], { width: 380 })
  let layer!: Overlayer
  // Must listen before the chapter is opened, because the layer is asked for while it opens.
  book.paginator.addEventListener('create-overlayer', (event) => {
    const { doc, attach } = (event as CustomEvent<RendererEvents['create-overlayer']>).detail
    layer = new Overlayer(doc)
    attach(layer)
  })
  await book.paginator.goTo({ index: 0 })
  await settled(book)
  const block = book.paginator.getContents()[0]!.doc.querySelector('table')!
  const cell = block.ownerDocument.createRange()
  cell.selectNodeContents(block.querySelector('td')!)
  layer.add('mark', cell, Overlayer.highlight)
  const [before] = layer.exportWindow(0, 380)[0]!.rects
  block.scrollLeft = 20
  const mark = () => layer.exportWindow(0, 380)[0]!.rects[0]!
  // Scrolling by 20 moves the right end of the mark by as much, after an event and therefore not
  // at once.
  await expect.poll(() => mark().right).toBeCloseTo(before!.right - 20)
  // The cell now begins left of the table's frame, so the mark is cut off at that edge.
  expect(mark().left).toBe(block.getBoundingClientRect().left)
})
