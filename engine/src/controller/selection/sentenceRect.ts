import { getDirection } from '../../paginator/chapter/direction'
import type { SentenceViewportRect } from '../../protocol'
import type { View } from '../../view'
import { framePlacement, keepOnPage, toPagePoint } from '../frameGeometry'
import { collectLineBounds, collectNeighborBounds, mergeEdges } from './lineBounds'
import { getContextRoot, sentenceAround } from './sentence'
import { getSentenceFragmentRect, type SentenceFragment } from './sentenceFragment'

/** How far two chapters in scrolled flow may be apart and still count as neighbours. */
const ADJACENT = 2

type Extent = Pick<SentenceFragment, 'left' | 'right'>

/**
 * The part of the sentence around a range that is seen in its column, with the edges of the lines
 * around it. The lookup panel stands next to it and grows up to one of these edges. Null when nothing
 * of the sentence can be seen, and for vertical text, whose lines the panel covers anyway.
 */
export function getSentenceViewportRect(range: Range, view: View): SentenceViewportRect | null {
  const root = getContextRoot(range)
  if (getDirection(root.ownerDocument).vertical) return null
  const sentence = sentenceAround(range, root)
  const fragment = sentence && getSentenceFragmentRect(sentence, range.getBoundingClientRect())
  if (!fragment) return null

  const frame = framePlacement(root.ownerDocument)
  const { innerWidth, innerHeight } = window
  const column = columnExtent(root, fragment)
  const { x: left, y: top } = toPagePoint(frame, { x: column.left, y: fragment.top })
  const { x: right, y: bottom } = toPagePoint(frame, { x: column.right, y: fragment.bottom })
  const lineBounds = [
    ...collectLineBounds(sentence, fragment).map((y) => toPagePoint(frame, { x: 0, y }).y),
    ...(view.renderer.scrolled ? neighborBounds(root.ownerDocument, view, fragment) : []),
  ]
  return {
    left: keepOnPage(left / innerWidth),
    right: keepOnPage(right / innerWidth),
    top: keepOnPage(top / innerHeight),
    bottom: keepOnPage(bottom / innerHeight),
    lineHeight: frame.scaleY * fragment.lineHeight,
    gap: frame.scaleY * fragment.gap,
    ...(lineBounds.length > 0 && {
      lineBounds: mergeEdges(lineBounds).map((y) => y / innerHeight),
    }),
  }
}

/** The width of the whole text column, which an indented quotation or a list does not fill. */
function columnExtent(root: Element, fragment: SentenceFragment): Extent {
  let column = extentOf(root, fragment, 0) ?? fragment
  for (let element = root.parentElement; element; element = element.parentElement) {
    if (element === root.ownerDocument.documentElement) break
    const wider = extentOf(element, fragment, 1)
    if (wider && wider.right - wider.left > column.right - column.left + 1) column = wider
  }
  return column
}

/** An element's boxes where the fragment is: it has one in each column that it reaches. */
function extentOf(element: Element, { left, right }: Extent, overlap: number): Extent | null {
  const boxes = [...element.getClientRects()].filter(
    (box) => box.height > 0 && box.left < right - overlap && box.right > left + overlap,
  )
  if (boxes.length === 0) return null
  return {
    left: Math.min(...boxes.map((box) => box.left)),
    right: Math.max(...boxes.map((box) => box.right)),
  }
}

/** In scrolled flow the panel can reach into the next chapter or the one before. */
function neighborBounds(doc: Document, view: View, fragment: SentenceFragment): number[] {
  const home = doc.defaultView?.frameElement?.getBoundingClientRect()
  if (!home) return []
  return view.renderer.getContents().flatMap((chapter) => {
    const box = chapter.doc.defaultView?.frameElement?.getBoundingClientRect()
    if (chapter.doc === doc || !box || box.bottom <= 0 || box.top >= window.innerHeight) return []
    const isBelow = box.top >= home.bottom - ADJACENT
    if (!isBelow && box.bottom > home.top + ADJACENT) return []
    const frame = framePlacement(chapter.doc)
    return collectNeighborBounds(chapter.doc, isBelow ? 'next' : 'prev', fragment)
      .map((y) => toPagePoint(frame, { x: 0, y }).y)
      .filter((y) => y > 0 && y < window.innerHeight)
  })
}
