import { pointDrawRange } from '../../point-anchor'
import type { Anchor } from '../../shared/book'
import { contentBoxes, isVisible, nextContent } from '../../shared/contentBoxes'
import { isElement } from '../../shared/nodeKinds'
import { alongText, isHidden } from '../flow'
import type { PaginatorState } from '../state'

/** The first box to be seen of a place in the current chapter; nothing when it has none. */
export function anchorBox(state: PaginatorState, anchor: Range | Element): DOMRect | undefined {
  const doc = state.view?.document
  const owner = isRange(anchor) ? anchor.startContainer.ownerDocument : anchor.ownerDocument
  if (!doc || owner !== doc) return undefined
  const place = isRange(anchor) ? expandPoint(doc, anchor) : anchor
  const boxes = [...pictureBoxes(place), ...place.getClientRects()]
  // A range that ends in a picture reports no box for it.
  if (boxes.length === 0 && isRange(place)) boxes.push(...contentBoxes(place))
  const box = boxes.find(isVisible) ?? boxes[0]
  if (!box || isVisible(box) || isRange(place)) return box
  // An empty anchor names what follows it: a heading, say, that has moved on to the next page.
  return nextContent(place)?.box ?? box
}

/** The start of the chapter stands in for a place that turns out to have nothing to show. */
export function placeOrStart(state: PaginatorState, anchor: Anchor): Anchor {
  return typeof anchor === 'number' || isHidden(state) || anchorBox(state, anchor) ? anchor : 0
}

/** Where the line of an anchor stands in the current chapter. */
export function anchorLine(state: PaginatorState, anchor: Anchor): number | undefined {
  if (typeof anchor === 'number') return undefined
  const box = anchorBox(state, anchor)
  return box && alongText(state, box).left
}

export function isRange(place: Range | Element): place is Range {
  return 'startContainer' in place
}

/** A point has no boxes of its own, so it stands for the character beside it. */
function expandPoint(doc: Document, range: Range): Range | Element {
  const drawn = pointDrawRange(doc, range)
  if (!drawn.collapsed) return drawn
  const { startContainer: node, startOffset: offset } = range
  if (isElement(node)) return node
  const length = node.nodeValue?.length ?? 0
  const wider = range.cloneRange()
  if (offset + 1 < length) wider.setEnd(node, offset + 1)
  else if (offset > 1) wider.setStart(node, offset - 1)
  else return node.parentElement ?? doc.documentElement
  return wider
}

/** A range that begins at a picture has boxes only for the text after it. */
function pictureBoxes(place: Range | Element): DOMRectList | [] {
  if (!isRange(place)) return []
  const start = place.startContainer
  return isElement(start) && !start.hasChildNodes() ? start.getClientRects() : []
}
