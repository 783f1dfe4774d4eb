import { type ChapterLayout, lineLengthOf, setStyles } from './chapterLayout'
import type { Writing } from './direction'

/** Keeps pictures and videos within the page, in one piece, whatever size the book gives them. */
export function limitMediaSize(doc: Document, layout: ChapterLayout, writing: Writing): void {
  const media = [...(doc.body?.querySelectorAll<HTMLElement | SVGElement>('img, svg, video') ?? [])]
  // Every size is read before the first is written, so that the chapter is not laid out once per picture.
  const limits = media.map((element) => sizeLimits(element, layout, writing))
  for (const [i, element] of media.entries()) {
    setStyles(element, {
      ...limits[i],
      'object-fit': 'contain',
      'break-inside': 'avoid',
      'page-break-inside': 'avoid',
      '-webkit-column-break-inside': 'avoid',
      'box-sizing': 'border-box',
    })
    if (element.localName === 'svg') makeScalable(element as SVGSVGElement)
  }
}

function sizeLimits(
  element: Element,
  layout: ChapterLayout,
  writing: Writing,
): Record<string, string> {
  const { margin, topMargin, bottomMargin } = layout
  if (layout.flow === 'paginated') {
    // Beyond the text lie the controls of the app.
    const margins = Math.max(2 * margin, topMargin + bottomMargin)
    if (!writing.vertical) {
      return {
        'max-width': within(element, lineLengthOf(element.ownerDocument, layout)),
        'max-height': `${layout.height - margins}px`,
      }
    }
    return {
      'max-width': `${layout.width - margins}px`,
      'max-height': ownMaxHeight(element),
    }
  }
  if (writing.vertical) return { 'max-height': 'none' }
  const lineLength = lineLengthOf(element.ownerDocument, layout)
  return { 'max-width': within(element, lineLength), 'max-height': 'none' }
}

/**
 * A figure with margins is narrower than the text, and its picture must not stick out of it. The cells
 * of a table are as wide as what they hold, and a share of them would leave next to nothing.
 */
function within(element: Element, width: number): string {
  const cell = element.closest<HTMLTableCellElement>('td, th')
  const table = cell?.closest('table')
  if (!table) return `min(${width}px, 100%)`
  // A row can hold fewer cells than there are columns, where one from above reaches into it.
  const columns = Math.max(...Array.from(table.rows, ({ cells }) => cells.length))
  const share = Math.min(cell!.colSpan, columns) / columns
  const { borderCollapse, borderSpacing } = getComputedStyle(table)
  const gaps = borderCollapse === 'separate' ? Number.parseFloat(borderSpacing) * (columns + 1) : 0
  return `${(width - gaps) * share - sidesOf(cell!)}px`
}

function sidesOf(cell: Element): number {
  const { paddingLeft, paddingRight, borderLeftWidth, borderRightWidth } = getComputedStyle(cell)
  const sides = [paddingLeft, paddingRight, borderLeftWidth, borderRightWidth]
  return sides.reduce((sum, side) => sum + Number.parseFloat(side), 0)
}

function ownMaxHeight(element: Element): string {
  const own = element.ownerDocument.defaultView?.getComputedStyle(element).maxHeight
  return own && own !== 'none' && own !== '0px' ? own : '100%'
}

/** A drawing without a view box is cut off instead of scaled, and engines differ on its percentages. */
function makeScalable(svg: SVGSVGElement): void {
  if (!svg.hasAttribute('viewBox')) addViewBox(svg)
  if (svg.hasAttribute('viewBox') && svg.getAttribute('height')?.trim().endsWith('%')) {
    setStyles(svg, { height: 'auto' })
  }
}

function addViewBox(svg: SVGSVGElement): void {
  const image = svg.querySelector('image')
  const width = plainNumber(svg, 'width') || plainNumber(image, 'width') || boxSize(svg, 'width')
  const height =
    plainNumber(svg, 'height') || plainNumber(image, 'height') || boxSize(svg, 'height')
  if (!(width > 0 && height > 0)) return
  svg.setAttribute('viewBox', `0 0 ${width} ${height}`)
  if (!svg.hasAttribute('preserveAspectRatio')) {
    svg.setAttribute('preserveAspectRatio', 'xMidYMid meet')
  }
}

function plainNumber(element: Element | null, attribute: string): number {
  const value = element?.getAttribute(attribute)?.trim() ?? ''
  return /^\d*\.?\d+(px)?$/.test(value) ? Number.parseFloat(value) : 0
}

function boxSize(svg: SVGSVGElement, side: 'width' | 'height'): number {
  try {
    return svg.getBBox()[side]
  } catch {
    return 0
  }
}
