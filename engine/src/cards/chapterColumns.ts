import { extractColumnRanges } from '../column-extract'
import type { CardGestureProvider } from './provider'

/** Number of columns in the present layout, at least 1. */
export function columnCount(doc: Document, provider: CardGestureProvider): number {
  const { columnWidth, gap } = provider.getGeometry()
  const { paddingLeft, paddingRight } = getComputedStyle(doc.documentElement)
  const text = doc.documentElement.scrollWidth - pixels(paddingLeft) - pixels(paddingRight)
  const laidOut = Math.round((text + gap) / (columnWidth + gap))
  return Math.max(1, provider.getColumnCount?.() ?? laidOut)
}

/**
 * What a column holds; null when it is empty. This is looked up for every turn: a change of spacing
 * or a late picture moves text between columns without any other sign.
 */
export function columnRange(
  doc: Document,
  provider: CardGestureProvider,
  column: number,
): Range | null {
  const { columnWidth, gap } = provider.getGeometry()
  const [range = null] = extractColumnRanges(doc, {
    pageCount: columnCount(doc, provider),
    startX: pixels(getComputedStyle(doc.documentElement).paddingLeft),
    columnWidth,
    gap,
    from: column,
    to: column + 1,
  })
  return range
}

function pixels(length: string): number {
  return Number.parseFloat(length) || 0
}
