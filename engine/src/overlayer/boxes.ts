import { SCROLLS } from '../paginator/chapter/wideBlocks'
import { clamp } from '../shared/clamp'
import { contentBoxes, boxesOf as nodeBoxes } from '../shared/contentBoxes'
import type { AnnotationBox } from '../shared/renderer'

/** The rectangles to mark for a range, in the chapter's client coordinates. */
export function boxesOf(range: Range, doc: Document): AnnotationBox[] {
  const zoom = zoomOf(doc)
  return contentBoxes(range, visibleBoxes).map(({ left, top, right, bottom, width, height }) => ({
    left: left * zoom,
    top: top * zoom,
    right: right * zoom,
    bottom: bottom * zoom,
    width: width * zoom,
    height: height * zoom,
  }))
}

/** What a wide table has scrolled out of sight must not be marked beside it. */
function visibleBoxes(node: Node, range?: Range): Iterable<DOMRect> {
  const boxes = nodeBoxes(node, range)
  const scroller = node.parentElement?.closest(`[${SCROLLS}]`)
  if (!scroller) return boxes
  const frame = scroller.getBoundingClientRect()
  const clampX = (x: number) => clamp(x, frame.left, frame.right)
  const clampY = (y: number) => clamp(y, frame.top, frame.bottom)
  return Array.from(boxes, ({ left, top, right, bottom }) => {
    const [x, y] = [clampX(left), clampY(top)]
    return new DOMRect(x, y, clampX(right) - x, clampY(bottom) - y)
  })
}

/** Safari reports client rectangles without the page's CSS zoom. */
function zoomOf(doc: Document): number {
  if (!isSafari() || !doc.body) return 1
  return Number.parseFloat(doc.defaultView?.getComputedStyle(doc.body).zoom ?? '') || 1
}

function isSafari(): boolean {
  return /^((?!chrome|android).)*AppleWebKit/i.test(navigator.userAgent) && !('chrome' in window)
}
