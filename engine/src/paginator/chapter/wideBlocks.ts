import { addStyleOnce } from '../../shared/chapterRoot'
import type { ChapterLayout } from './chapterLayout'

const SHRUNK = 'data-nuvik-shrunk'
/** What such an element holds beyond its box is out of sight and belongs to no other page. */
export const SCROLLS = 'data-nuvik-scrolls'

const STYLE_ID = 'nuvik-wide-blocks'
/** A box that scrolls is not broken across pages, so it must fit on one. */
const STYLE = `
[${SHRUNK}] { font-size: var(--nuvik-shrunk-size) !important }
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
/** Borders and spacing do not shrink with the type. */
const RESERVE = 0.97

/** What the blocks of each chapter were last fitted to; fitting costs up to three layouts. */
const fittedTo = new WeakMap<Document, string>()
const withSwipes = new WeakSet<Element>()

/** Keeps tables and formulas inside their column: in smaller type if that is enough, else scrolling. */
export function fitWideBlocks(doc: Document, layout: ChapterLayout): void {
  const blocks = [...(doc.body?.querySelectorAll<HTMLElement>('table, math') ?? [])].filter(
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
    block.removeAttribute(SHRUNK)
    block.removeAttribute(SCROLLS)
  }
  // Every step reads all sizes before it writes one, so that the chapter is laid out once for it.
  const wide = blocks.filter(isTooWide)
  const sizes = wide.map(shrunkSize)
  for (const [i, block] of wide.entries()) {
    block.style.setProperty('--nuvik-shrunk-size', `${sizes[i]}px`)
    block.setAttribute(SHRUNK, '')
  }
  const stillWide = wide.filter(isTooWide)
  const rooms = stillWide.map(roomFor)
  for (const [i, block] of stillWide.entries()) {
    block.style.setProperty('--nuvik-room', `${rooms[i]}px`)
    block.style.setProperty('--nuvik-page-height', pageHeightOf(layout))
    block.setAttribute(SCROLLS, '')
    keepSwipes(block)
  }
}

function isTooWide(block: HTMLElement): boolean {
  const room = roomFor(block)
  return room > 0 && widthOf(block) > room + 1
}

function shrunkSize(block: HTMLElement): number {
  const share = Math.max(SMALLEST_TYPE, (RESERVE * roomFor(block)) / widthOf(block))
  return share * Number.parseFloat(getComputedStyle(block).fontSize)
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
  if (layout.flow === 'scrolled') return 'none'
  return `${layout.height - layout.topMargin - layout.bottomMargin}px`
}

/** A swipe scrolls the block while there is more of it on that side, and only then turns the page. */
function keepSwipes(block: HTMLElement): void {
  if (withSwipes.has(block)) return
  withSwipes.add(block)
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
