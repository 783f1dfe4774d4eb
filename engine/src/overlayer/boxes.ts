import { SCROLLS } from '../paginator/chapter/wideBlocks'
import { contentBoxes } from '../shared/contentBoxes'
import { isElement } from '../shared/nodeKinds'
import type { AnnotationBox } from '../shared/renderer'

const PARAGRAPHS = 'p, h1, h2, h3, h4'

/**
 * The rectangles to mark for a range, in the chapter's client coordinates. A range over several
 * paragraphs is taken paragraph by paragraph, or whole blocks between them would be painted over.
 */
export function boxesOf(range: Range, doc: Document): AnnotationBox[] {
  const zoom = zoomOf(doc)
  return piecesOf(range).flatMap((piece) =>
    visibleBoxes(piece).map(({ left, top, right, bottom, width, height }) => ({
      left: left * zoom,
      top: top * zoom,
      right: right * zoom,
      bottom: bottom * zoom,
      width: width * zoom,
      height: height * zoom,
    })),
  )
}

/** What a wide table has scrolled out of sight must not be marked beside it. */
function visibleBoxes(piece: Range): DOMRect[] {
  const boxes = contentBoxes(piece)
  const { commonAncestorContainer: node } = piece
  const scroller = (isElement(node) ? node : node.parentElement)?.closest(`[${SCROLLS}]`)
  if (!scroller) return boxes
  const frame = scroller.getBoundingClientRect()
  const clampX = (x: number) => Math.min(Math.max(x, frame.left), frame.right)
  const clampY = (y: number) => Math.min(Math.max(y, frame.top), frame.bottom)
  return boxes.map(({ left, top, right, bottom }) => {
    const [x, y] = [clampX(left), clampY(top)]
    return new DOMRect(x, y, clampX(right) - x, clampY(bottom) - y)
  })
}

function piecesOf(range: Range): Range[] {
  const ancestor = range.commonAncestorContainer
  if (!('querySelectorAll' in ancestor)) return [range]
  const paragraphs = [...(ancestor as Element).querySelectorAll(PARAGRAPHS)].filter((paragraph) =>
    range.intersectsNode(paragraph),
  )
  return paragraphs.length > 0 ? paragraphs.map((paragraph) => overlap(range, paragraph)) : [range]
}

function overlap(range: Range, paragraph: Element): Range {
  const piece = paragraph.ownerDocument.createRange()
  piece.selectNodeContents(paragraph)
  if (piece.compareBoundaryPoints(Range.START_TO_START, range) < 0) {
    piece.setStart(range.startContainer, range.startOffset)
  }
  if (piece.compareBoundaryPoints(Range.END_TO_END, range) > 0) {
    piece.setEnd(range.endContainer, range.endOffset)
  }
  return piece
}

/** Safari reports client rectangles without the page's CSS zoom. */
function zoomOf(doc: Document): number {
  if (!isSafari() || !doc.body) return 1
  return Number.parseFloat(doc.defaultView?.getComputedStyle(doc.body).zoom ?? '') || 1
}

function isSafari(): boolean {
  return /^((?!chrome|android).)*AppleWebKit/i.test(navigator.userAgent) && !('chrome' in window)
}
