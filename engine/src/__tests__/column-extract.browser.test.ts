/*
 * Checks how a chapter in columns is divided into ranges, one per page, and that
 * extractColumnRanges and getVisibleRange agree on them. Ranges are mostly compared by their
 * visible characters with positions, because two ranges may have different boundaries and still
 * show the same text. Later tests cover pages where text alone isn't enough: overflowing boxes,
 * pictures, blank lines and windows without content.
 */
import { expect, test } from 'vitest'
import { extractColumnRanges, getVisibleRange } from '../column-extract'
import { layOutColumns, showChapter, visibleCharacters } from './chapterFrame'

const paragraph = (i: number) => `
  <p>
            Paragraph ${i} is written over lines of the source, with <em>emphasis on several words</em> 😀
            and a note<sup>${i}</sup> that goes on.

     </p>`
/**
 * Collects content whose boxes mislead a search by position: hidden notes at both ends, a wrapper
 * without a box of its own, long runs of spaces, forced breaks, text without spaces and blank
 * lines.
 */
const BODY = `<aside style="display: none">A hidden note</aside>
  <h1>Title</h1><div style="display: contents">${Array.from({ length: 9 }, (_, i) => paragraph(i)).join('')}</div>
  <pre class="verse">${`<b>shall be?</b> Divinity,${' '.repeat(99)}\n`.repeat(30)}</pre>
  <ol>${'<li>An item,<br/>then another line of it</li>'.repeat(9)}</ol>
  <p>${'漢字仮名交じり文。'.repeat(40)}</p>
  <pre>${'    indented code\n\n'.repeat(12)}</pre><aside style="display: none">Another hidden note</aside>
  <div class="nuvik-handle" style="position: absolute; left: 15px; top: 40px">handle</div>`
// The spaces at the end of a verse hang out of its page.
const CSS = `body { font: 18px/1.6 serif } p { text-align: justify; text-indent: 2em }
  .verse { white-space: pre-wrap }`

test.each([
  { width: 390, gap: 20 },
  { width: 333.3, gap: 31.7 },
  { width: 280, gap: 0, height: 200 },
])('columns of $width px share out the chapter, nothing missing or twice', async (size) => {
  const doc = await showChapter(BODY, { css: CSS })
  const pageCount = layOutColumns(doc, size)
  const { width, gap } = size
  // Asks for one column more than the chapter fills; that one must come back as null and not as an
  // empty range.
  const geometry = { pageCount: pageCount + 1, startX: gap / 2, columnWidth: width - gap, gap }
  const columns = extractColumnRanges(doc, geometry)
  const all = doc.createRange()
  all.setStart(doc.body, 0)
  // The handle lies on the first page by position but isn't part of the chapter, so the expected
  // text stops before it.
  all.setEndBefore(doc.querySelector('.nuvik-handle')!)
  const texts = columns.map((range) => (range ? visibleCharacters(range) : []))

  expect(pageCount).toBeGreaterThan(4)
  expect(columns.at(-1)).toBeNull()
  expect(texts.flat()).toEqual(visibleCharacters(all))
  for (const [column, characters] of texts.entries()) {
    // The added pixel forgives rounding at a page's left edge: with a width of 390, a letter at
    // 389.6 still counts for the second page.
    const strays = characters.filter(({ left }) => Math.floor((left + 1) / width) !== column)
    expect(strays).toEqual([])
  }
  for (let column = 0; column < pageCount; column++) {
    const page = getVisibleRange(doc, column * width, (column + 1) * width, (rect) => rect)!
    expect(visibleCharacters(page)).toEqual(texts[column])
    // A single column asked for with from and to must match the one from the full run, so its
    // result can't depend on the columns before it.
    const [alone] = extractColumnRanges(doc, { ...geometry, from: column, to: column + 1 })
    expect(visibleCharacters(alone!)).toEqual(texts[column])
  }
})

test('a box as high as one page may hold many', async () => {
  // The div is only as high as one page while its paragraphs flow on into further columns, so its
  // own height says nothing about where its content ends.
  const doc = await showChapter(
    `<div>${Array.from({ length: 20 }, (_, i) => paragraph(i)).join('')}</div>`,
    {
      css: 'body, div { height: 100% }',
    },
  )
  const pageCount = layOutColumns(doc)
  const columns = extractColumnRanges(doc, { pageCount, startX: 10, columnWidth: 370, gap: 20 })
  expect(pageCount).toBeGreaterThan(2)
  for (const [column, range] of columns.entries()) {
    expect(visibleCharacters(range!).length).toBeGreaterThan(100)
    const page = getVisibleRange(doc, column * 390, column * 390 + 390, (rect) => rect)!
    expect(visibleCharacters(page)).toEqual(visibleCharacters(range!))
  }
})

test('what is wider than its page is no part of the next one', async () => {
  // Forty letters without a break can't wrap, so the row sticks out into the space of the second
  // page, where the ranges must still hold nothing but "after".
  const cell = `<td>${'W'.repeat(40)}</td>`
  const doc = await showChapter(
    `<table><tr>${cell}${cell}</tr></table><p style="break-before: column">after</p>`,
  )
  const pageCount = layOutColumns(doc)
  const columns = extractColumnRanges(doc, { pageCount, startX: 10, columnWidth: 370, gap: 20 })
  expect(columns[1]!.toString()).toBe('after')
  expect(getVisibleRange(doc, 390, 780, (rect) => rect)!.toString()).toBe('after')
})

test('a picture alone on its page has a range, whatever its size', async () => {
  const picture = (size: string) => `<p><svg xmlns="http://www.w3.org/2000/svg" ${size}/></p>`
  const doc = await showChapter(
    `<p>before</p>${picture('width="300" height="500"')}${picture('width="600" height="500"')}
    <div style="height: 900px; background: red"></div>`,
  )
  const pageCount = layOutColumns(doc)
  const columns = extractColumnRanges(doc, { pageCount, startX: 10, columnWidth: 370, gap: 20 })
  const starts = columns.map((range) => range?.startContainer.nodeName)
  // The red div has no text or picture, yet its 900 px need two pages of 540 px, and both must
  // have a range.
  expect(starts).toEqual(['p', 'p', 'p', 'div', 'div'])
  const page = getVisibleRange(doc, 2 * 390, 3 * 390, (rect) => rect)
  expect(page?.startContainer.nodeName).toBe('p')
})

test('a page of blank lines has a range of its own', async () => {
  const doc = await showChapter(`<pre>before${' \n'.repeat(99)}</pre><p>after</p>`)
  const pageCount = layOutColumns(doc)
  const columns = extractColumnRanges(doc, { pageCount, startX: 10, columnWidth: 370, gap: 20 })
  expect(columns.length).toBeGreaterThan(2)
  const [first, second] = columns.map((range) => range?.startOffset)
  // Blank lines have no visible characters to compare, so the boundaries are checked: the second
  // range starts at the offset where the first one ends.
  expect([first, second]).toEqual([0, columns[0]!.endOffset])
})

test('a window that shows nothing gives the start of the body, no document no range', async () => {
  const doc = await showChapter('<p>text</p>')
  // The window lies far to the right of the text. The result is a collapsed range, so callers get
  // a valid position instead of nothing.
  const { startContainer, startOffset, collapsed } = getVisibleRange(doc, 5e3, 6e3, (rect) => rect)!
  expect([startContainer, startOffset, collapsed]).toEqual([doc.body, 0, true])
  expect(getVisibleRange(null, 0, 1, (rect) => rect)).toBeUndefined()
  expect(extractColumnRanges(doc, { pageCount: 0, startX: 0, columnWidth: 1, gap: 0 })).toEqual([])
})
