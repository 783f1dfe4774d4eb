import { svgElement } from '../../overlayer/svg'
import { addStyleOnce } from '../../shared/chapterRoot'
import type { AnnotationBox } from '../../shared/renderer'

const COLOR = 'rgba(91, 141, 239, 0.35)'
/** Marked words have boxes of their own; gaps up to this width between them are filled. */
const MERGE_GAP = 16
/** Boxes lie on one line when their middles are apart by less than this share of the lower box. */
const SAME_ROW = 0.6

const TINT = 'nuvik-selection-tint'

/** Paints a selection as one rounded block for each line. */
export function drawSelection(boxes: AnnotationBox[]): SVGElement {
  const group = svgElement('g', { fill: COLOR })
  for (const { left, top, width, height } of mergeRectsForSelection(boxes)) {
    const place = { x: left - 1, y: top - 1, width: width + 2, height: height + 2 }
    group.append(svgElement('rect', { ...place, rx: 4 }))
  }
  return group
}

/** For pages of a fixed size, which have no annotation layer. Older browsers show nothing there. */
export function tintSelection(doc: Document, range: Range): void {
  const { CSS, Highlight } = doc.defaultView ?? {}
  if (!CSS?.highlights || !Highlight) return
  addStyleOnce(doc, TINT, `::highlight(${TINT}) { background-color: ${COLOR} }`)
  CSS.highlights.set(TINT, new Highlight(range))
}

export function removeTint(doc: Document): void {
  doc.defaultView?.CSS.highlights?.delete(TINT)
}

export function mergeRectsForSelection(boxes: AnnotationBox[]): AnnotationBox[] {
  const merged: AnnotationBox[] = []
  for (const box of boxes.toSorted((a, b) => a.top - b.top || a.left - b.left)) {
    // With two columns the line before can be one of the other column.
    const place = merged.findLastIndex((other) => isSameRow(other, box) && areClose(other, box))
    if (place < 0) merged.push(box)
    else merged[place] = union(merged[place]!, box)
  }
  return merged
}

function isSameRow(a: AnnotationBox, b: AnnotationBox): boolean {
  const distance = Math.abs(a.top + a.bottom - b.top - b.bottom) / 2
  return distance < SAME_ROW * Math.min(a.height, b.height)
}

function areClose(a: AnnotationBox, b: AnnotationBox): boolean {
  return Math.max(a.left - b.right, b.left - a.right) <= MERGE_GAP
}

function union(a: AnnotationBox, b: AnnotationBox): AnnotationBox {
  const left = Math.min(a.left, b.left)
  const top = Math.min(a.top, b.top)
  const right = Math.max(a.right, b.right)
  const bottom = Math.max(a.bottom, b.bottom)
  return { left, top, right, bottom, width: right - left, height: bottom - top }
}
