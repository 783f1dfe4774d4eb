import { getDirection } from '../../paginator/chapter/direction'
import type { AnnotationBox, DrawAnnotation } from '../../shared/renderer'

/** Makes a drawing for horizontal lines fit vertical ones: it is drawn lying down and turned over. */
export function alongLines(doc: Document, draw: DrawAnnotation): DrawAnnotation {
  return (boxes, options) => {
    if (!getDirection(doc).vertical) return draw(boxes, options)
    const drawing = draw(boxes.map(swapAxes), options)
    drawing.setAttribute('transform', 'matrix(0 1 1 0 0 0)')
    return drawing
  }
}

function swapAxes({ left, top, right, bottom, width, height }: AnnotationBox): AnnotationBox {
  return { left: top, top: left, right: bottom, bottom: right, width: height, height: width }
}
