import { measureColumns } from './columns/measure'
import { isBlank } from './shared/blankText'

/** An interval along the progression of the columns, or along the scroll axis. */
export interface Interval {
  left: number
  right: number
}

/** Turns a client rectangle into its interval, as if every chapter ran from left to right. */
export type RectMapper = (rect: DOMRect) => Interval

export interface ColumnGeometry {
  /** Number of columns in the chapter. */
  pageCount: number
  /** Left edge of the first column in the chapter's viewport. */
  startX: number
  columnWidth: number
  gap: number
  mapRect?: RectMapper
}

/** Handles, their catchers and card copies come and go in the body and are no part of the chapter. */
const TEMPORARY = '.nuvik-handle, .nuvik-catcher, .nuvik-page'

/** Text may begin a fraction of a pixel outside its page, and without a gap the pages touch. */
const TOLERANCE = 1

/** The text and pictures in a window of the chapter; the start of the body when it shows nothing. */
export function getVisibleRange(
  doc: Document | null | undefined,
  start: number,
  end: number,
  mapRect: RectMapper,
): Range | undefined {
  if (!doc) return undefined
  const nodes = placedNodes(doc, mapRect, ({ left, right }, isElement) => {
    if (right < start + TOLERANCE || left > end - TOLERANCE) return NodeFilter.FILTER_REJECT
    const taken = !isElement || (left >= start - TOLERANCE && right <= end + TOLERANCE)
    return taken ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  const first = nodes[0]?.node ?? contentRoot(doc)
  return rangeBetween(first, nodes.at(-1)?.node ?? first, { left: start, right: end }, mapRect)
}

/** What each column of a chapter holds, in one pass; null for a column without content. */
export function extractColumnRanges(
  doc: Document | null | undefined,
  { pageCount, startX, columnWidth, gap, mapRect = (rect) => rect }: ColumnGeometry,
): (Range | null)[] {
  if (!doc || pageCount < 1) return []
  const columns = measureColumns(doc, columnWidth) ?? { left: startX, width: columnWidth }
  const step = columns.width + gap
  // Each column owns half of the gap on both sides, as the page that shows it does.
  const edgeOf = (page: number) => columns.left - gap / 2 + page * step
  const pageAt = (x: number) => Math.floor((x - edgeOf(0)) / step)

  const pages = Array.from({ length: pageCount }, (): { first?: Node; last?: Node } => ({}))
  const nodes = placedNodes(doc, mapRect, ({ left, right }, isElement) => {
    if (right < edgeOf(0) || left > edgeOf(pageCount)) return NodeFilter.FILTER_REJECT
    const taken = !isElement || right <= edgeOf(pageAt(left + TOLERANCE) + 1) + TOLERANCE
    return taken ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  for (const { node, left, right } of nodes) {
    const from = pageAt(left + TOLERANCE)
    const to = Math.max(from, pageAt(right - TOLERANCE))
    for (const page of pages.slice(Math.max(0, from), Math.max(0, to + 1))) {
      page.first ??= node
      page.last = node
    }
  }
  return pages.map(({ first, last }, page) => {
    const window = { left: edgeOf(page), right: edgeOf(page + 1) }
    return first && last ? rangeBetween(first, last, window, mapRect) : null
  })
}

interface PlacedNode extends Interval {
  node: Node
}

/** The chapter's elements and texts that `judge` accepts, in document order, measured once each. */
function placedNodes(
  doc: Document,
  mapRect: RectMapper,
  judge: (place: Interval, isElement: boolean) => number,
): PlacedNode[] {
  const nodes: PlacedNode[] = []
  const measure = doc.createRange()
  const walker = doc.createTreeWalker(
    contentRoot(doc),
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION,
    (node) => {
      const element = node.nodeType === Node.ELEMENT_NODE ? (node as Element) : null
      if (element ? isNoContent(element) : isBlank(node.nodeValue)) return NodeFilter.FILTER_REJECT
      if (!element) measure.selectNodeContents(node)
      const place = placeOf(element ?? measure, mapRect)
      // An element without a box of its own may still hold displayed text.
      if (!place) return element ? NodeFilter.FILTER_SKIP : NodeFilter.FILTER_REJECT
      const verdict = judge(place, !!element)
      if (verdict === NodeFilter.FILTER_ACCEPT) nodes.push({ node, ...place })
      return verdict
    },
  )
  while (walker.nextNode());
  return nodes
}

/** A chapter that is a drawing has no body. */
function contentRoot(doc: Document): Element {
  return doc.body ?? doc.documentElement
}

function isNoContent(element: Element): boolean {
  return /^(script|style)$/i.test(element.localName) || element.matches(TEMPORARY)
}

/** Nothing for what is not displayed, which browsers report as an empty box at the origin. */
function placeOf(measured: Element | Range, mapRect: RectMapper): Interval | null {
  const rect = measured.getBoundingClientRect()
  if (!rect.width && !rect.height && !rect.left && !rect.top) return null
  const { left, right } = mapRect(rect)
  return { left, right }
}

function rangeBetween(first: Node, last: Node, window: Interval, mapRect: RectMapper): Range {
  const range = first.ownerDocument!.createRange()
  range.setStart(first, offsetBeyond(first, window.left - TOLERANCE, mapRect))
  range.setEnd(last, offsetBeyond(last, window.right - TOLERANCE, mapRect))
  return range
}

/**
 * Offset of the first character that lies beyond x; 0 in an element. White space that the layout
 * dropped at the end of a line counts to that line.
 */
function offsetBeyond(node: Node, x: number, mapRect: RectMapper): number {
  if (node.nodeType === Node.ELEMENT_NODE) return 0
  const length = node.nodeValue!.length
  const measure = node.ownerDocument!.createRange()
  const placeBetween = (start: number, end: number) => {
    measure.setStart(node, start)
    measure.setEnd(node, end)
    return placeOf(measure, mapRect)
  }
  let low = 0
  let high = length
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    const place = placeBetween(middle, high)
    if (!place || place.left > x) high = middle
    else low = middle + 1
  }
  while (low < length && !placeBetween(low, low + 1)) low++
  return low
}
