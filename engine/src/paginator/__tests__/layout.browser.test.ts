/*
 * Checks how chapters are measured and laid out: how many pages they take, how many columns fit,
 * and how long a scrolled chapter becomes. Each test opens a small made-up book at a given size
 * and reads page counts or rectangles from the real browser layout. The cases are ones where the
 * plain size of the content would mislead, such as trailing blanks, hidden copies, floats, or
 * heights that depend on the frame they stretch.
 */
import { expect, test } from 'vitest'
import { silentPicture } from '../../__tests__/silentPicture'
import { openBook, prose, resize, restyle, settled } from './openBook'

/**
 * The drawing is encoded because its quotes would otherwise end the src attribute it is put into.
 */
const picture = (width: number, height: number) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%"/></svg>`,
  )}`
/**
 * Fills most of a page, so that whatever follows lands near its end or on the next one.
 */
const pushed = '<div style="height: 540px">text</div>'

test.each([
  ['a short text', '<p>text</p>', 1],
  ['empty paragraphs at the end', `${pushed}<p> </p><p>\u00a0</p>`, 1],
  [
    'spaces at the ends of lines',
    `<pre style="white-space: pre-wrap">${`verse,${' '.repeat(99)}\n`.repeat(9)}</pre>`,
    1,
  ],
  ['a margin at the end', `${pushed}<p style="margin-bottom: 300px"></p>`, 1],
  ['a hidden, fixed element at the end', `${prose('a', 8)}${hiddenCard()}`, 4],
  ['a picture taller than a page', `<img src="${picture(300, 2000)}"/>`, 1],
  ['a wide picture in a figure', `<figure><img src="${picture(900, 500)}"/></figure>`, 1],
  [
    'a long cell beside a short one',
    `<table><tr><td>${prose('a', 4)}</td><td>b</td></tr></table>`,
    2,
  ],
  [
    'a long float before a short text',
    `<div style="float: left">${prose('a', 4)}</div><p>b</p>`,
    2,
  ],
  ['a number placed on the first page', `${prose('a', 8)}${placed('<p>1</p>')}`, 4],
  [
    'a picture that floats to the next page',
    `${pushed}<img style="float: left" src="${picture(200, 300)}"/>b`,
    2,
  ],
  ['a rule on a page of its own', `${pushed}<p>\u00a0</p><hr/>`, 2],
])('%s takes the pages it needs', async (_, body, pages) => {
  const { paginator } = openBook([body])
  await paginator.goTo({ index: 0 })
  // The count includes one page before and one after the text, which are taken off here.
  expect(paginator.pages - 2).toBe(pages)
})

test('a book with nothing at all has no page to show', async () => {
  const { paginator, reports, holds } = openBook([''])
  await expect(paginator.goTo({ index: 0 })).rejects.toThrow('The book is empty')
  expect(reports).toEqual([])
  // The chapter that turned out empty must be let go again, even though the jump failed.
  await expect.poll(() => holds).toEqual([0])
})

test.each([
  ['a div', '<div style="height: 100vh">cover</div>'],
  ['a picture', `<img style="height: 100vh" src="${picture(300, 400)}"/>`],
  ['the body', '<style>@media all { body { min-height: 100vh } }</style>cover'],
])('%s as tall as the screen does not stretch a scrolled chapter', async (_, body) => {
  const book = openBook([body], { attributes: { flow: 'scrolled' } })
  await book.paginator.goTo({ index: 0 })
  // Measured once before and once after settling: if the frame followed its content and the
  // content the frame, the height would keep growing in between.
  const height = book.paginator.viewSize
  await settled(book)
  expect(book.paginator.viewSize).toBe(height)
})

test('what looks like a length of the screen in an embedded file stays as it is', async () => {
  // The letters 5vh in the encoded data look like a length, and replacing them would damage the
  // picture.
  const image = 'url("data:image/png;base64,AAA5vh+AAAAA")'
  const { paginator } = openBook([{ body: 'text', css: `body { background-image: ${image} }` }])
  await paginator.goTo({ index: 0 })
  expect(getComputedStyle(paginator.getContents()[0]!.doc.body).backgroundImage).toBe(image)
})

test.each(['horizontal-tb', 'vertical-rl'])(
  'a scrolled chapter without a document type shrinks with its text, %s',
  async (mode) => {
    const book = openBook([''], { attributes: { flow: 'scrolled' } })
    const { paginator } = book
    // Markup without a document type puts the browser in quirks mode, where the body stretches to
    // fill the frame. The length of the text can then not simply be read from it.
    const markup = `<html style="writing-mode: ${mode}"><body>${prose('a', 10)}`
    paginator.sections[0]!.load = async () =>
      URL.createObjectURL(new Blob([markup], { type: 'text/html' }))
    await paginator.goTo({ index: 0 })
    const length = paginator.viewSize
    restyle(book, 'p { font-size: 30px }')
    await expect.poll(() => paginator.viewSize).toBeGreaterThan(length)
    restyle(book, '')
    // Growing is the easy half; a frame that only ever took the larger size would fail here.
    await expect.poll(() => paginator.viewSize).toBe(length)
  },
)

test('a picture of full height in a chapter without a document type keeps its size', async () => {
  const book = openBook([prose('a', 1), ''], { attributes: { flow: 'scrolled' } })
  const { paginator, events } = book
  const markup = `<body><img height="100%" src="${picture(200, 300)}">${prose('b', 6)}`
  paginator.sections[1]!.load = async () =>
    URL.createObjectURL(new Blob([markup], { type: 'text/html' }))
  await paginator.goTo({ index: 0 })
  // Waits until the second chapter has been loaded ahead, so that the jump shows one that was laid
  // out before it was in view.
  await expect.poll(() => events).toContain('preview-load')
  await paginator.goTo({ index: 1 })
  await settled(book)
  expect(paginator.getContents()[0]!.doc.images[0]!.height).toBe(300)
})

test.each(['horizontal-tb', 'vertical-rl', 'vertical-lr'])(
  'scrolled text begins at its start, %s',
  async (mode) => {
    const body = prose('a', 20)
    const css = `html { writing-mode: ${mode} }`
    const book = openBook([{ body, css }], { attributes: { flow: 'scrolled' } })
    await book.paginator.goTo({ index: 0 })
    await settled(book)
    // The first word of the first paragraph must be in view, on whichever side the writing mode
    // puts the beginning.
    expect(book.paginator.getExposureRange()!.range.toString().trim()).toMatch(/^a0\.0 /)
    await book.paginator.next()
    expect(book.paginator.getExposureRange()!.range.toString().trim()).toMatch(/^a[1-9]/)
  },
)

test('a drawing without a view box scales as a cover', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="600px" height="800"><rect/></svg>'
  const { paginator } = openBook([svg])
  await paginator.goTo({ index: 0 })
  const cover = paginator.getContents()[0]!.doc.querySelector('svg')!
  // Built from the width and height attributes, with the unit of 600px dropped; without a view box
  // the drawing would be cut off instead of scaled.
  expect(cover.getAttribute('viewBox')).toBe('0 0 600 800')
  expect(cover.getBoundingClientRect().width).toBeLessThanOrEqual(360)
})

// A count of 0 leaves the choice to the paginator: one column up to 720 pixels, two from 721 on
// and no more even at 2000, but one on a screen taller than wide. Any other count here is the
// number of columns to expect.
test.each([
  [720, 600, '0', 1],
  [721, 600, '0', 2],
  [2000, 600, '0', 2],
  [1000, 1200, '0', 1],
  [1280, 600, '1', 1],
  [1000, 600, '3', 3],
])(
  'a page of %i × %i px with a column count of %s has %i columns',
  async (width, height, count, columns) => {
    const attributes = { 'max-column-count': count }
    const { paginator } = openBook([prose('a', 60)], { width, height, attributes })
    await paginator.goTo({ index: 0 })
    // A paragraph has a rectangle for each column it runs through; those beyond the screen belong
    // to later pages and are dropped.
    const boxes = [...paginator.getContents()[0]!.doc.querySelectorAll('p')]
      .flatMap((p) => [...p.getClientRects()])
      .filter(({ left }) => left < width)
    // Columns are counted by their distinct left edges, rounded so that fractions of a pixel do
    // not make two out of one.
    expect(new Set(boxes.map(({ left }) => Math.round(left))).size).toBe(columns)
    const { left, right, width: line } = boxes[0]!
    expect(line).toBeLessThanOrEqual(720)
    // The text stands in the middle of its column: with three columns on 1000 pixels, the first is
    // centred at about 167.
    expect((left + right) / 2).toBeCloseTo(width / columns / 2, 0)
  },
)

test.each([
  ['two columns keep apart without a side margin', 1180, 16],
  ['one column may fill the page', 600, 0],
])('%s', async (_, width, side) => {
  const { paginator } = openBook([prose('a', 60)], { width, attributes: { gap: '0%' } })
  await paginator.goTo({ index: 0 })
  const boxes = [...paginator.getContents()[0]!.doc.querySelectorAll('p')]
    .flatMap((p) => [...p.getClientRects()])
    .filter(({ left }) => left < width)
  const lefts = [...new Set(boxes.map(({ left }) => left))]
  const column = width / lefts.length
  expect(lefts).toEqual(lefts.map((_, at) => at * column + side))
  expect(boxes[0]!.width).toBe(column - 2 * side)
})

test('the pages of a long chapter stay in step with the screen', async () => {
  // A width with a fraction, since rounding it would add a small error on every page.
  const book = openBook([prose('a', 300)], { width: 411.42857, attributes: { gap: '8%' } })
  const { paginator } = book
  await paginator.goTo({ index: 0 })
  const texts = paginator.getContents()[0]!.doc.querySelectorAll('p')
  const first = texts[0]!.getClientRects()[0]!.left
  const last = [...texts].at(-1)!.getClientRects()[0]!.left
  // Over many pages such errors would add up, so the last paragraph must sit at the same place
  // within its page as the first, give or take 0.2 pixels.
  expect(Math.abs((last - first) % paginator.size)).toBeLessThan(0.2)
  resize(book, 640, 360)
  await settled(book)
  expect(paginator.size).toBe(640)
})

function placed(content: string): string {
  return `<div style="position: absolute; top: 0; left: 50px">${content}</div>`
}

/** What card mode leaves in a chapter between two turns. */
function hiddenCard(): string {
  // Fixed and invisible, so it must not count towards the length of the chapter.
  return '<div class="nuvik-page" style="position: fixed; left: 0; visibility: hidden">copy</div>'
}

test('a picture from the web that never arrives keeps no chapter away', async () => {
  const book = openBook([`${prose('a', 3)}${await silentPicture()}`])
  // The jump itself is the test: if opening waited for the picture, this would never return.
  await book.paginator.goTo({ index: 0 })
  expect(book.reports.at(-1)!.index).toBe(0)
})
