/*
 * Compares cards, which are copies of single pages, with the pages they were made from, letter by
 * letter. A chapter is laid out in a frame, cut into one range per page and measured; then a card
 * is built from each range and placed over its page, so that both can be compared in the same
 * coordinates. Most tests expect an empty list of misplaced characters, while others look at the
 * boxes, list numbers or the chapter itself.
 */
import { expect, test, vi } from 'vitest'
import { buildColumnCloneCard } from '../column-clone'
import { extractColumnRanges } from '../column-extract'
import { layOutColumns, type PageSize, showChapter, visibleCharacters } from './chapterFrame'

const WORDS =
  'Once upon a time there lived a girl beside the sea, who read every book that the waves brought in. '
/**
 * WORDS has 99 characters, so nine repeats give 891. A from and length that reach beyond this
 * silently yield a shorter text.
 */
const words = (from: number, length: number) => WORDS.repeat(9).substring(from, from + length)
/**
 * Lengths grow from 90 characters by 53, and each paragraph starts 7 characters further into the
 * text, so page ends fall at different places within paragraphs.
 */
const paragraphs = (count: number) =>
  Array.from({ length: count }, (_, i) => `\n<p>${words(i * 7, 90 + i * 53)}</p>`).join('')
/**
 * The angle brackets of the inner svg are escaped because the chapter is parsed as XML, where an
 * attribute can't hold a bare "<".
 */
const picture = (height: number) =>
  `<img alt="" src="data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='200' height='${height}'/%3E"/>`
/**
 * Puts a soft hyphen after three word characters if two more follow: "beside" becomes "bes-ide",
 * while "time" stays whole. The lookahead must reach a "<" before a ">", which keeps tag names and
 * attributes unchanged.
 */
const withSoftHyphens = (markup: string) => markup.replace(/(\w{3})(?=\w{2}[^>]*<)/g, '$1\u00ad')

// A font of our own, so that lines and pages end at the same words on every system.
const READER = `@font-face { font-family: Book; src: url(${location.origin}/fonts/Literata-Regular.woff2) }
  body { font: 18px/1.6 Book } p { text-indent: 2em !important }
  p, li { margin-block: 9px !important; text-align: justify }`

const nestedItem = `<li>${words(0, 200)}<ol start="7"><li><p>${words(3, 150)}</p><p>${words(40, 100)}</p></li>
  <li>${words(9, 80)}</li></ol></li>`

test.each([
  ['cut paragraphs', paragraphs(12), ''],
  ['words in their own elements', paragraphs(12).replace(/a (g\w+)/g, '<b>a <i>$1</i></b>'), ''],
  ['words cut at a soft hyphen', withSoftHyphens(paragraphs(12)), ''],
  [
    'lines with forced breaks',
    `<p>${`${words(0, 50)}<br/>${words(20, 160)}<br/>`.repeat(12)}</p>`,
    '',
  ],
  ['blocks within inline elements', `<font>${paragraphs(12)}</font>`, ''],
  [
    'text outside of paragraphs',
    `${`${words(0, 140)}<br/><br/>`.repeat(9)}<p>${words(0, 240)}</p>`.repeat(3),
    '',
  ],
  ['nested lists', `<ol>${nestedItem.repeat(5)}</ol>`, 'ol { margin: 30px 0 }'],
  [
    'numbers within the text',
    `<ol>${`<li>${words(0, 250)}</li>`.repeat(15)}</ol>`,
    'ol { list-style-position: inside }',
  ],
  [
    'headings far from the text before',
    `<h2>Title</h2>${paragraphs(3)}`.repeat(12),
    'h2 { margin: 150px 0 20px }',
  ],
  [
    'boxes',
    `<div class="a">${`<div>${paragraphs(6)}</div>`.repeat(2)}</div>`,
    '.a { padding: 50px 9px } .a div { margin: 40px 0; border: 9px solid }',
  ],
  [
    'pictures',
    [100, 300, 500, 480, 90].map((height) => `<p>${picture(height)}</p>${paragraphs(2)}`).join(''),
    '',
  ],
  ['code', `<pre>${'    some code\n  }\n\n'.repeat(40)}</pre>`, ''],
  [
    'table rows',
    `<table>${Array.from(
      { length: 30 },
      (_, i) => `<tr><td/><td>${words(i, 20 + i * 5)}</td><td>${words(5, 150 - i * 3)}</td></tr>`,
    ).join('')}</table>`,
    'td { vertical-align: top }',
  ],
  [
    'a row over several pages',
    `<table><tr><td>${words(0, 880)}</td><td>${words(9, 700)}</td><td>${words(20, 800)}</td></tr></table>`,
    'td { vertical-align: top }',
  ],
  [
    'generated marks',
    `<ul>${`<li><q>${words(0, 300)}</q></li>`.repeat(12)}</ul>`,
    'li { list-style: none } li::before { content: "* " }',
  ],
  [
    'initials and first lines',
    paragraphs(12),
    // With fewer lines at a page's end the browser moves the initial alone to the next page.
    `p::first-letter { font-size: 3em; float: left } p::first-line { font-variant: small-caps }
      p { orphans: 3 }`,
  ],
  [
    'an initial in the first paragraph only',
    paragraphs(12),
    'p:first-of-type::first-letter { font-size: 3em } p:nth-child(3n) { break-before: column }',
  ],
  [
    'rules about neighbours and parents',
    paragraphs(12),
    'p:first-of-type { font-size: 1.5em } p + p { letter-spacing: 1px } body > p { padding: 0 5px }',
  ],
])('copies %s to the pixel', async (_, body, css) => {
  // The case's css comes after READER, so it wins where both have the same weight. The result has
  // one list per page; more than two pages mean that at least one is cut off from text on both
  // sides.
  const pages = await misplacedCharacters(body, READER + css)
  expect(pages.length).toBeGreaterThan(2)
  expect(pages.flat()).toEqual([])
})

test('copies pages of two columns to the pixel', async () => {
  // Columns are 800 / 2 - 20 = 380 px wide, but a card still covers the whole page, 780 px without
  // the gap.
  const size = { width: 800, height: 300, columns: 2 }
  const body = `${paragraphs(12)}<pre>${'code\n'.repeat(40)}</pre>`
  const css = `${READER} pre { padding: 20px }`
  expect((await misplacedCharacters(body, css, size)).flat()).toEqual([])
})

test('a box that goes on reaches to the end of its page', async () => {
  const { cards } = await copyPages(`<div>${paragraphs(12)}</div>`, 'div { border: 9px solid }')
  const bottoms = cards.map((card) => card.querySelector('div')!.getBoundingClientRect().bottom)
  // The content of a page ends at 600 - 30 = 570 px. A box that goes on must end more than its 9
  // px border below that, so the border doesn't show as if the box were finished.
  expect(Math.min(...bottoms.slice(0, -1))).toBeGreaterThan(570 + 9)
  expect(bottoms.at(-1)).toBeLessThan(570)
})

test('a list goes on with its number, which it shows once', async () => {
  // Two paragraphs per item, with a break before each, give six pages. The second page of an item
  // keeps the item's number as the list's start but hides the marker.
  const items = '<li><p>begins</p><p>goes on</p></li>'.repeat(3)
  const { cards } = await copyPages(`<ol start="4">${items}</ol>`, 'p { break-before: column }')
  const numbers = cards.map((card) => {
    const item = card.querySelector('li')!
    return [card.querySelector('ol')!.start, getComputedStyle(item).listStyleType]
  })
  expect(numbers).toEqual(
    [4, 5, 6].flatMap((n) => [
      [n, 'decimal'],
      [n, 'none'],
    ]),
  )
})

test('cards leave the chapter as it is laid out', async () => {
  // Both added rules depend on siblings: another div in the body, or an element after the last
  // paragraph, would switch them off and move the text.
  const css = `${READER} div { overflow: hidden } body > div:only-of-type { overflow: visible !important }
    p:last-child { font-size: 2em }`
  const { doc, originals } = await copyPages(`<div>${paragraphs(9)}</div><p>The end</p>`, css)
  const all = doc.createRange()
  all.selectNodeContents(doc.body)
  // The range covers the body after the cards were built, so it would also pick up card text that
  // had become part of the body's content.
  expect(visibleCharacters(all)).toEqual(originals.flat())
})

/** Copies every page of a chapter; the characters are those of the pages before any card was there. */
async function copyPages(body: string, css: string, size: PageSize = {}) {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // These defaults must match those of layOutColumns, which gets the size as it was passed in.
  const { width = 390, height = 600, gap = 20, margin = 30 } = size
  const doc = await showChapter(body, { css })
  const pageCount = layOutColumns(doc, size)
  const columnWidth = width - gap
  const ranges = extractColumnRanges(doc, { pageCount, startX: gap / 2, columnWidth, gap })
  // Of a table row that two pages share, the range also holds what the other one shows.
  const originals = ranges.map((range, page) =>
    visibleCharacters(range!).filter(({ left }) => Math.floor(left / width) === page),
  )
  // The originals have to be measured before this point, since building a card could disturb the
  // layout that serves as the reference.
  const cards = ranges.map((range, page) => {
    const card = buildColumnCloneCard(doc, range!, {
      pageWidth: width,
      pageHeight: height,
      columnWidth,
      contentHeight: height - 2 * margin,
      left: gap / 2,
      top: margin,
      zIndex: 1,
    })
    // The cards are built for the same place, so each is moved over its own page: the third one
    // goes to 780 px. The priority lets this win over style sheet rules.
    card.style.setProperty('left', `${page * width}px`, 'important')
    return card
  })
  return { doc, originals, cards }
}

async function misplacedCharacters(body: string, css: string, size?: PageSize) {
  const { doc, originals, cards } = await copyPages(body, css, size)
  return cards.map((card, page) => {
    const whole = doc.createRange()
    whole.selectNodeContents(card.__contentEl)
    const copied = visibleCharacters(whole)
    const original = originals[page]!
    // Letters are paired by index below, so one missing or extra letter would make the later pairs
    // meaningless.
    expect(copied.length).toBe(original.length)
    return original.flatMap((there, i) => {
      const here = copied[i]!
      // Allows a fifth of a pixel for rounding. A mismatch is returned with its page, index and
      // both places, so that a failure shows what moved and how far.
      const near = Math.abs(here.left - there.left) <= 0.2 && Math.abs(here.top - there.top) <= 0.2
      return near && here.character === there.character ? [] : [{ page, i, there, here }]
    })
  })
}
