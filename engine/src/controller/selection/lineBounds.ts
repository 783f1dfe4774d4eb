import { isText } from '../../shared/nodeKinds'
import { type SentenceFragment, visibleRects } from './sentenceFragment'

/** Covers half a tall screen of small type with every word in an element of its own. */
const MAX_TEXTS = 2048
/** Lines in each direction, the nearest ones. */
const MAX_LINES = 60
/** Edges closer than this belong to one line, which can consist of many boxes. */
const SAME_LINE = 2
/** Edges closer than this are one, and a line may reach into the sentence by as much. */
export const SAME_EDGE = 0.5

/** Towards which end of the text: a chapter that follows the sentence is read from its start on. */
export type Side = 'next' | 'prev'
type Column = Pick<SentenceFragment, 'left' | 'right'>

/**
 * The edges of the lines around a sentence, in the chapter's coordinates: the bottoms of those below
 * it and the tops of those above. All are measured, so that headings and gaps need no care.
 */
export function collectLineBounds(sentence: Range, fragment: SentenceFragment): number[] {
  const textTop = fragment.top + fragment.gap
  const textBottom = fragment.bottom - fragment.gap
  const below = textBoxes('next', sentence.endContainer, sentence.endOffset)
  const above = textBoxes('prev', sentence.startContainer, sentence.startOffset)
  return [
    ...lineEdges(
      'next',
      below.filter(({ top }) => top >= textBottom - SAME_EDGE),
      fragment,
    ),
    ...lineEdges(
      'prev',
      above.filter(({ bottom }) => bottom <= textTop + SAME_EDGE),
      fragment,
    ),
  ]
}

/** The line edges at the near end of a chapter that follows the sentence's or precedes it. */
export function collectNeighborBounds(doc: Document, side: Side, column: Column): number[] {
  const walker = textWalker(doc)
  const text = side === 'next' ? walker.firstChild() : walker.lastChild()
  if (!text) return []
  const boxes = textBoxes(side, text, side === 'next' ? 0 : (text as Text).length)
  return lineEdges(side, boxes, column)
}

/** Sorts edges and drops each one closer than `distance` to the one kept before it. */
export function mergeEdges(edges: number[], distance: number): number[] {
  const kept: number[] = []
  for (const edge of edges.toSorted((a, b) => a - b)) {
    if (kept.length === 0 || edge - kept.at(-1)! >= distance) kept.push(edge)
  }
  return kept
}

function lineEdges(side: Side, boxes: DOMRect[], column: Column): number[] {
  const inColumn = boxes.filter(({ left, right }) => left < column.right && right > column.left)
  const edges = inColumn.map(({ top, bottom }) => (side === 'next' ? bottom : top))
  const lines = mergeEdges(edges, SAME_LINE)
  return side === 'next' ? lines.slice(0, MAX_LINES) : lines.slice(-MAX_LINES)
}

/** One measurement of all text from a place on, as far as the limit goes. */
function textBoxes(side: Side, start: Node, offset: number): DOMRect[] {
  if (!isText(start)) return []
  const doc = start.ownerDocument
  const walker = textWalker(doc)
  walker.currentNode = start
  let last = start
  for (let count = 1; count < MAX_TEXTS; count++) {
    const text = side === 'next' ? walker.nextNode() : walker.previousNode()
    if (!text) break
    last = text as Text
  }
  const range = doc.createRange()
  range.setStart(start, offset)
  if (side === 'next') range.setEnd(last, last.length)
  else range.setStart(last, 0)
  return visibleRects(range)
}

function textWalker(doc: Document): TreeWalker {
  return doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
}
