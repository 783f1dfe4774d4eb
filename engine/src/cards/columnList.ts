import { extractColumnRanges } from '../column-extract'
import { isBlank } from '../shared/blankText'
import type { CardGeometry, CardGestureProvider } from './provider'

/** The columns of a chapter in one layout; what they hold is looked up when it is needed. */
export interface ColumnList {
  doc: Document | null
  fingerprint: string
  /** One entry per column: a range, null for an empty column, nothing while not looked up. */
  ranges: (Range | null | undefined)[]
}

/** The known list while it fits, otherwise a new one. */
export function listColumns(
  doc: Document,
  provider: CardGestureProvider,
  known: ColumnList | null,
): ColumnList {
  const { pageWidth, pageHeight, columnWidth, gap, margins } = provider.getGeometry()
  const root = doc.documentElement
  const style = getComputedStyle(root)
  const side = pixels(style.paddingLeft) + pixels(style.paddingRight)
  const laidOut = Math.round((root.scrollWidth - side + gap) / (columnWidth + gap))
  const count = Math.max(1, provider.getColumnCount?.() ?? laidOut)
  const fingerprint = [
    count,
    root.scrollWidth,
    style.fontSize,
    pageWidth,
    pageHeight,
    margins.top,
    margins.bottom,
    textRevision(doc),
    endOfText(doc),
  ].join('|')
  if (known?.doc === doc && known.fingerprint === fingerprint) return known
  return { doc, fingerprint, ranges: Array(count).fill(undefined) }
}

export function columnRange(
  { doc, ranges }: ColumnList,
  { columnWidth, gap }: CardGeometry,
  column: number,
): Range | null {
  const known = ranges[column]
  if (known !== undefined || !doc) return known ?? null
  const [range = null] = extractColumnRanges(doc, {
    pageCount: ranges.length,
    startX: pixels(getComputedStyle(doc.documentElement).paddingLeft),
    columnWidth,
    gap,
    from: column,
    to: column + 1,
  })
  ranges[column] = range
  return range
}

/** Rises whenever the text nodes of a chapter are rewritten, which ends every range in them. */
export function textRevision(doc: Document): string {
  return doc.documentElement.getAttribute('data-nuvik-dom-rev') ?? ''
}

/** Other spacing, margins or pictures move the lines without changing the number of columns. */
function endOfText(doc: Document): string {
  const walker = doc.createTreeWalker(doc.body ?? doc.documentElement, NodeFilter.SHOW_TEXT)
  while (walker.lastChild());
  let node: Node | null = walker.currentNode
  while (node && isBlank(node.nodeValue)) node = walker.previousNode()
  if (!node) return ''
  const length = node.nodeValue!.trimEnd().length
  const letter = doc.createRange()
  letter.setStart(node, length - 1)
  letter.setEnd(node, length)
  const { left, top } = letter.getBoundingClientRect()
  return `${left} ${top}`
}

function pixels(length: string): number {
  return Number.parseFloat(length) || 0
}
