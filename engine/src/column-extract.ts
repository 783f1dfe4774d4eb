import { measureColumns } from './columns/measure'
import { isElement, isText } from './shared/nodeKinds'
import { isBlank } from './shared/text/blankText'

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
  /** The columns wanted, up to and without `to`; all of them when absent. */
  from?: number
  to?: number
  mapRect?: RectMapper
}

/** Handles, their catchers and card copies come and go and are no part of the chapter. */
const TEMPORARY = '.nuvik-handle, .nuvik-catcher, .nuvik-page'

/** Text may begin a fraction of a pixel outside its page, and without a gap the pages touch. */
const TOLERANCE = 1

/** The text and pictures in a window of the chapter or of one element, or its start when it shows nothing. */
export function getVisibleRange(
  doc: Document | null | undefined,
  start: number,
  end: number,
  mapRect: RectMapper,
  root?: Element,
): Range | undefined {
  if (!doc) return undefined
  root ??= contentRoot(doc)
  const length = end - start
  const pageEnd = (x: number) => end + length * Math.floor((x + TOLERANCE - start) / length)
  const flow = { mapRect, pageEnd: isInColumns(doc) ? pageEnd : undefined }
  const nodes = placedNodes(root, flow, ({ left, right }) => {
    if (right < start + TOLERANCE || left > end - TOLERANCE) return 'outside'
    return left >= start - TOLERANCE && right <= end + TOLERANCE ? 'inside' : 'partly'
  })
  const range = rangeOf(nodes, { left: start, right: end }, flow)
  if (range) return range
  const nothing = doc.createRange()
  nothing.setStart(root, 0)
  return nothing
}

/** What the columns of a chapter hold, in one pass; null for a column without content. */
export function extractColumnRanges(
  doc: Document | null | undefined,
  geometry: ColumnGeometry,
): (Range | null)[] {
  const { pageCount, startX, columnWidth, gap, mapRect = (rect) => rect } = geometry
  const { from = 0, to = pageCount } = geometry
  if (!doc || pageCount < 1) return []
  const columns = measureColumns(doc, columnWidth) ?? { left: startX, width: columnWidth }
  const step = columns.width + gap
  // Each column owns half of the gap on both sides, as the page that shows it does.
  const edgeOf = (page: number) => columns.left - gap / 2 + page * step
  const pageAt = (x: number) => Math.floor((x - edgeOf(0)) / step)

  const flow = { mapRect, pageEnd: (x: number) => edgeOf(pageAt(x + TOLERANCE) + 1) }
  const nodes = placedNodes(contentRoot(doc), flow, ({ left, right }) => {
    if (right < edgeOf(from) + TOLERANCE || left > edgeOf(to) - TOLERANCE) return 'outside'
    return right <= edgeOf(pageAt(left + TOLERANCE) + 1) + TOLERANCE ? 'inside' : 'partly'
  })
  const pages = Array.from({ length: to - from }, (): PlacedNode[] => [])
  for (const node of nodes) {
    const first = pageAt(node.left + TOLERANCE)
    const last = Math.max(first, pageAt(node.right - TOLERANCE))
    for (const page of pages.slice(Math.max(0, first - from), Math.max(0, last - from + 1))) {
      page.push(node)
    }
  }
  return pages.map((page, i) =>
    rangeOf(page, { left: edgeOf(from + i), right: edgeOf(from + i + 1) }, flow),
  )
}

interface Flow {
  mapRect: RectMapper
  /** End of the page that an x lies on; absent where text is not cut into pages. */
  pageEnd?: (x: number) => number
}

interface PlacedNode extends Interval {
  node: Node
  /** An element without content of its own, such as a picture, that lies only partly inside. */
  cut?: boolean
}

/**
 * The texts that `judge` does not find outside, and the nodes it finds inside as a whole, in document
 * order. Measuring is slow and coloured words are many, so neighbours on a line are measured together
 * and only taken apart where they lie partly inside.
 */
function placedNodes(
  root: Node,
  flow: Flow,
  judge: (place: Interval) => 'inside' | 'partly' | 'outside',
): PlacedNode[] {
  const nodes: PlacedNode[] = []
  const measure = root.ownerDocument!.createRange()
  const visit = (run: Node[]) => {
    const [first, last] = [run[0]!, run.at(-1)!]
    const element = run.length === 1 && isElement(first) ? first : null
    if (!element) {
      // Costs a count of all the nodes before these.
      measure.setStartBefore(first)
      measure.setEndAfter(last)
    }
    const place = element ? placeOfElement(element, flow) : placeOf(measure, flow.mapRect)
    // An element without a box of its own may still hold displayed text.
    const verdict = place ? judge(place) : element ? 'partly' : 'outside'
    const runs = verdict === 'partly' && element ? inlineRuns(element) : []
    if (runs.length > 0) {
      runs.forEach(visit)
    } else if (verdict === 'partly' && run.length > 1) {
      const middle = run.length >> 1
      visit(run.slice(0, middle))
      visit(run.slice(middle))
    } else if (place && verdict !== 'outside') {
      nodes.push({ node: first, ...place, cut: verdict === 'partly' && !!element })
      if (last !== first) nodes.push({ node: last, ...place })
    }
  }
  inlineRuns(root).forEach(visit)
  return nodes
}

/** The children to look at: those that flow on one line together, all others alone. */
function inlineRuns(parent: Node): Node[][] {
  const runs: Node[][] = []
  let open = false
  for (const child of parent.childNodes) {
    if (isElement(child) ? isNoContent(child) : !isText(child) || isBlank(child.data)) {
      open &&= !isElement(child)
      continue
    }
    const inline = !isElement(child) || /^(span|a|b|i|em|strong)$/i.test(child.localName)
    if (inline && open) runs.at(-1)!.push(child)
    else runs.push([child])
    open = inline
  }
  return runs
}

/** A chapter that is a drawing has no body. */
function contentRoot(doc: Document): Element {
  return doc.body ?? doc.documentElement
}

/**
 * Line breaks show nothing, and Chromium reports those of a paragraph over several columns as if
 * they all stood in the first one.
 */
function isNoContent(element: Element): boolean {
  return /^(script|style|br|wbr)$/i.test(element.localName) || element.matches(TEMPORARY)
}

function isInColumns(doc: Document): boolean {
  return getComputedStyle(doc.documentElement).columnWidth !== 'auto'
}

/** Nothing for what is not displayed, which browsers report as an empty box at the origin. */
function placeOf(measured: Element | Range, mapRect: RectMapper): Interval | null {
  const rect = measured.getBoundingClientRect()
  if (!rect.width && !rect.height && !rect.left && !rect.top) return null
  const { left, right } = mapRect(rect)
  return { left, right }
}

/** A box as high as one page may hold the text of many, so a container reaches to its last child. */
function placeOfElement(element: Element, flow: Flow): Interval | null {
  const place = withoutOverflow(placeOf(element, flow.mapRect), element, flow)
  const child = /^(div|section|article|main)$/i.test(element.localName) && element.lastElementChild
  const last = place && child && placeOfElement(child, flow)
  if (!last) return place
  return { left: Math.min(place.left, last.left), right: Math.max(place.right, last.right) }
}

/** A table that is too wide sticks out into the next page, but is no part of it. */
function withoutOverflow(
  place: Interval | null,
  element: Element,
  { mapRect, pageEnd }: Flow,
): Interval | null {
  if (!place || !pageEnd || place.right <= pageEnd(place.left)) return place
  const pieces = Array.from(element.getClientRects(), mapRect)
  const ends = pieces.map(({ left, right }) => Math.min(right, pageEnd(left)))
  return { left: place.left, right: Math.max(...ends) }
}

/** From the first to the last of the nodes in a window, or null when there are none. */
function rangeOf(nodes: PlacedNode[], window: Interval, { mapRect, pageEnd }: Flow): Range | null {
  const start = window.left - TOLERANCE
  const whole = nodes.filter(({ cut }) => !cut)
  // Spaces at the end of a line hang into the next page, which does not begin with that line.
  const from = whole.findIndex((text) => !pageEnd || reachesBeyond(text, start, mapRect))
  // A picture that reaches out of its page counts where there is nothing else, and then blank lines.
  const cut = from < 0 ? nodes.filter(({ cut }) => cut) : []
  const shown = cut.length > 0 ? cut : whole.slice(Math.max(0, from))
  const [first, last] = [shown[0], shown.at(-1)]
  if (!first || !last) return null
  const range = first.node.ownerDocument!.createRange()
  const end = lastContent(last.node, mapRect) ?? last.node
  range.setStart(first.node, offsetBeyond(first.node, start, mapRect))
  range.setEnd(end, offsetBeyond(end, window.right - TOLERANCE, mapRect))
  return range
}

/** Whether the last letter of a text lies beyond x; true for elements. */
function reachesBeyond({ node, left }: PlacedNode, x: number, mapRect: RectMapper): boolean {
  if (left >= x || !isText(node)) return true
  const end = node.data.trimEnd().length
  const measure = node.ownerDocument.createRange()
  measure.setStart(node, end - 1)
  measure.setEnd(node, end)
  const letter = placeOf(measure, mapRect)
  return !letter || letter.left >= x
}

/** The last text or picture displayed within a node, or the node itself when it is one. */
function lastContent(node: Node, mapRect: RectMapper): Node | null {
  for (const child of inlineRuns(node).flat().reverse()) {
    const last = lastContent(child, mapRect)
    if (last) return last
  }
  const measure = node.ownerDocument!.createRange()
  measure.selectNode(node)
  return placeOf(measure, mapRect) && node
}

/**
 * Offset of the first character that lies beyond x; 0 in an element. White space that the layout
 * dropped at the end of a line counts to that line.
 */
function offsetBeyond(node: Node, x: number, mapRect: RectMapper): number {
  if (isElement(node)) return 0
  const length = node.nodeValue!.length
  const measure = node.ownerDocument!.createRange()
  const select = (start: number, end: number) => {
    measure.setStart(node, start)
    measure.setEnd(node, end)
    return measure
  }
  let low = 0
  let high = length
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    const place = placeOf(select(middle, high), mapRect)
    if (!place || place.left > x) high = middle
    else low = middle + 1
  }
  while (low < length && !placeOf(select(low, low + 1), mapRect)) low++
  // The box of a letter after a soft hyphen spans the hyphen, at the end of the line before.
  const ownBox = low > 0 && [...select(low - 1, low).getClientRects()].at(-1)
  return ownBox && mapRect(ownBox).left > x ? low - 1 : low
}
