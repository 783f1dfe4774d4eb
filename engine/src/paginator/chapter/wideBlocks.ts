import { addStyleOnce } from '../../shared/chapterRoot'
import type { ChapterLayout, PagesLayout } from './chapterLayout'

const SHRUNK = 'data-nuvik-shrunk'
/** A table so long that it must go on over the pages, which a box that scrolls cannot. */
const SQUEEZED = 'data-nuvik-squeezed'
/** A cell of such a table with nothing in it that could be broken well. */
const KEPT_WHOLE = 'data-nuvik-whole'
/** Preformatted text while its longest line is measured. */
const UNWRAPPED = 'data-nuvik-unwrapped'
/** What such an element holds beyond its box is out of sight and belongs to no other page. */
export const SCROLLS = 'data-nuvik-scrolls'

const STYLE_ID = 'nuvik-wide-blocks'
/** A box that scrolls is not broken across pages, so it must fit on one. */
const STYLE = `
[${SHRUNK}] { font-size: var(--nuvik-shrunk-size) !important }
[${UNWRAPPED}] { width: max-content !important; max-width: none !important }
[${UNWRAPPED}], [${UNWRAPPED}] * { white-space: pre !important }
[${SQUEEZED}] { width: 100% !important }
[${SQUEEZED}] * { min-width: 0 !important; white-space: normal !important }
[${SQUEEZED}] :is(td, th):not(:has(img)) { padding-inline: 0.2em !important }
[${SQUEEZED}] :is(td, th):not([${KEPT_WHOLE}]) { overflow-wrap: anywhere; hyphens: auto }
[${SCROLLS}] {
  box-sizing: border-box !important;
  min-width: 0 !important;
  max-width: var(--nuvik-room) !important;
  max-height: var(--nuvik-page-height) !important;
  margin-inline: 0 !important;
  padding-block: 0.2em;
  overflow: auto !important;
  overscroll-behavior-x: contain;
}
table[${SCROLLS}] { display: block !important }`

/** Share of its size below which type is too small to read. */
const SMALLEST_TYPE = 0.7
/** For the numbers of a table that has no other way to go on over the pages. */
const TINY_TYPE = 0.5
/** Borders and spacing do not shrink with the type. */
const RESERVE = 0.97

const LONG_WORD = /\S{8}/

/** What the blocks of each chapter were last fitted to; fitting costs up to four layouts. */
const fittedTo = new WeakMap<Document, string>()
const scrollable = new WeakSet<Element>()

/**
 * Keeps tables, formulas and preformatted text inside their column, in smaller type if that is enough.
 * Otherwise preformatted text is wrapped, a table longer than a page squeezed, and anything else scrolls
 * by itself, which `onScroll` is told of.
 */
export function fitWideBlocks(doc: Document, layout: ChapterLayout, onScroll: () => void): void {
  const blocks = [...(doc.body?.querySelectorAll<HTMLElement>('table, math, pre') ?? [])].filter(
    (block) => block.style && !block.parentElement?.closest('table, math, .nuvik-page'),
  )
  if (!blocks.length) return
  const { fontSize, fontFamily } = getComputedStyle(doc.body)
  const conditions = JSON.stringify([
    layout,
    roomIn(doc.body),
    fontSize,
    fontFamily,
    doc.fonts?.status,
  ])
  if (fittedTo.get(doc) === conditions) return
  fittedTo.set(doc, conditions)

  addStyleOnce(doc, STYLE_ID, STYLE)
  for (const block of blocks) {
    for (const name of [SHRUNK, SQUEEZED, SCROLLS]) block.removeAttribute(name)
    block.toggleAttribute(UNWRAPPED, isPreformatted(block))
    // Made for browsers in which a table cannot get narrower than its pictures.
    if (Number.parseFloat(block.style.width) === 0) block.style.width = ''
  }
  // Every step reads all sizes before it writes one, so that the chapter is laid out once for it.
  const wide = blocks.filter(isTooWide)
  shrink(wide, SMALLEST_TYPE)
  const stillWide = wide.filter(isTooWide)
  for (const block of blocks) block.removeAttribute(UNWRAPPED)
  for (const block of stillWide) if (isPreformatted(block)) block.removeAttribute(SHRUNK)

  squeeze(stillWide.filter((block) => isLongTable(block, layout)))
  const scrolling = stillWide.filter((block) => !isPreformatted(block) && isTooWide(block))
  const rooms = scrolling.map(roomFor)
  for (const [i, block] of scrolling.entries()) {
    block.style.setProperty('--nuvik-room', `${rooms[i]}px`)
    block.style.setProperty('--nuvik-page-height', pageHeightOf(layout))
    block.removeAttribute(SQUEEZED)
    block.setAttribute(SCROLLS, '')
    if (scrollable.has(block)) continue
    scrollable.add(block)
    keepSwipes(block)
    block.addEventListener('scroll', onScroll, { passive: true })
  }
}

function isPreformatted(block: Element): boolean {
  return block.localName === 'pre'
}

function isLongTable(block: HTMLElement, layout: ChapterLayout): boolean {
  const isTable = block.localName === 'table'
  return isTable && layout.flow === 'paginated' && block.clientHeight > textHeightOf(layout)
}

/** Breaks long words first, and numbers only where tiny type is not enough either. */
function squeeze(tables: HTMLElement[]): void {
  const cellsOf = (table: Element) => [...table.querySelectorAll('td, th')]
  for (const table of tables) {
    table.setAttribute(SQUEEZED, '')
    for (const cell of cellsOf(table)) {
      cell.toggleAttribute(KEPT_WHOLE, !LONG_WORD.test(cell.textContent))
    }
  }
  shrink(tables.filter(isTooWide), TINY_TYPE / SMALLEST_TYPE)
  for (const cell of tables.filter(isTooWide).flatMap(cellsOf)) cell.removeAttribute(KEPT_WHOLE)
}

function shrink(blocks: HTMLElement[], smallest: number): void {
  const sizes = blocks.map((block) => {
    const share = Math.max(smallest, (RESERVE * roomFor(block)) / widthOf(block))
    return share * Number.parseFloat(getComputedStyle(block).fontSize)
  })
  for (const [i, block] of blocks.entries()) {
    block.style.setProperty('--nuvik-shrunk-size', `${sizes[i]}px`)
    block.setAttribute(SHRUNK, '')
  }
}

function isTooWide(block: HTMLElement): boolean {
  const room = roomFor(block)
  return room > 0 && widthOf(block) > room + 1
}

function widthOf(block: HTMLElement): number {
  const margin = Number.parseFloat(getComputedStyle(block).marginInlineStart) || 0
  return Math.max(0, margin) + block.scrollWidth
}

function roomFor(block: Element): number {
  let parent = block.parentElement
  // Inline elements have no width of their own.
  while (parent && !parent.clientWidth) parent = parent.parentElement
  if (!parent) return 0
  // A formula in a line can stand behind the indent of its paragraph.
  const isInLine = !/^(block|table)/.test(getComputedStyle(block).display)
  const indent = isInLine ? Number.parseFloat(getComputedStyle(parent).textIndent) || 0 : 0
  return roomIn(parent) - Math.max(0, indent)
}

function roomIn(element: Element): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element)
  return element.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
}

function pageHeightOf(layout: ChapterLayout): string {
  return layout.flow === 'scrolled' ? 'none' : `${textHeightOf(layout)}px`
}

function textHeightOf({ height, topMargin, bottomMargin }: PagesLayout): number {
  return height - topMargin - bottomMargin
}

/** A swipe scrolls the block while there is more of it on that side, and only then turns the page. */
function keepSwipes(block: HTMLElement): void {
  let start = { x: 0, scrolled: 0 }
  const onStart = ({ touches }: TouchEvent) => {
    start = { x: touches[0]!.screenX, scrolled: block.scrollLeft }
  }
  const onMove = (event: TouchEvent) => {
    const hidden = block.scrollWidth - block.clientWidth
    const leftEnd = getComputedStyle(block).direction === 'rtl' ? -hidden : 0
    const onLeft = start.scrolled - leftEnd
    const rest = event.touches[0]!.screenX > start.x ? onLeft : hidden - onLeft
    if (block.hasAttribute(SCROLLS) && rest > 1) event.stopPropagation()
  }
  block.addEventListener('touchstart', onStart, { passive: true })
  block.addEventListener('touchmove', onMove, { passive: true })
}
