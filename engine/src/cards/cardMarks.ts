import type { ColumnCard } from '../column-clone'
import { measureColumns } from '../columns/measure'
import type { AnnotationBox, ExportedAnnotation } from '../shared/renderer'
import type { CardGestureProvider } from './provider'

/**
 * Draws the chapter's marks in a column onto its card: the real ones lie outside the chapter document
 * and so are not copied. A card without marks is better than no card, so failures end here.
 */
export function drawMarks(
  card: ColumnCard,
  column: number,
  doc: Document,
  provider: CardGestureProvider,
): void {
  try {
    const overlayer = provider.getOverlayer?.()
    if (!overlayer) return
    const { columnWidth, gap } = provider.getGeometry()
    const { left: bodyLeft, top: bodyTop } = doc.body.getBoundingClientRect()
    const width = measureColumns(doc, columnWidth)?.width ?? columnWidth
    const left = bodyLeft + column * (width + gap)
    const marks = overlayer.exportWindow(left - 2, left + width + 2)
    const { mixBlendMode } = getComputedStyle(overlayer.element)
    const isRibbon = ({ options }: ExportedAnnotation) => !!options?.__ribbon
    const onText = marks.filter((mark) => !isRibbon(mark))
    drawLayer(card.__contentEl ?? card, onText, mixBlendMode, 0, (box) => ({
      ...box,
      left: box.left - left,
      right: box.right - left,
      top: box.top - bodyTop,
      bottom: box.bottom - bodyTop,
    }))
    // Ribbons hang from the top of the screen, and their options place them in the chapter's coordinates.
    drawLayer(card, marks.filter(isRibbon), mixBlendMode, gap / 2 - left, (box) => box)
  } catch (error) {
    console.warn('[card-gesture] marks not drawn:', error)
  }
}

function drawLayer(
  parent: Element,
  marks: ExportedAnnotation[],
  blendMode: string,
  left: number,
  move: (box: AnnotationBox) => AnnotationBox,
): void {
  if (marks.length === 0) return
  const layer = parent.ownerDocument.createElementNS('http://www.w3.org/2000/svg', 'svg')
  layer.style.cssText = `position: absolute; left: ${left}px; top: 0; width: 100%; height: 100%;
    overflow: visible; pointer-events: none; mix-blend-mode: ${blendMode}`
  // The reading styles would dim it like a picture of the book.
  layer.style.setProperty('filter', 'none', 'important')
  layer.append(...marks.map(({ draw, options, rects }) => draw(rects.map(move), options)))
  parent.append(layer)
}
