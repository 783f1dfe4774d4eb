import { boxesOf, contentWalker } from '../../shared/contentBoxes'
import type { SentenceFragment } from './sentenceFragment'

/** Covers half a tall screen of small type with every word in an element of its own. */
const MAX_TEXTS = 2048
/** Lines in each direction, the nearest ones. */
const MAX_LINES = 60
/** Edges closer than this are one, and a line may reach into the sentence by as much. */
const SAME_EDGE = 0.5

/** Towards which end of the text: a chapter that follows the sentence is read from its start on. */
type Side = 'next' | 'prev'

type Column = Pick<SentenceFragment, 'left' | 'right'>

interface Line {
  top: number
  bottom: number
}

/**
 * The edges of the lines around a sentence, in the chapter's coordinates: the bottoms of those below
 * it and the tops of those above. All are measured, so that headings and gaps need no care.
 */
export function collectLineBounds(sentence: Range, fragment: SentenceFragment): number[] {
  const textTop = fragment.top + fragment.gap + SAME_EDGE
  const textBottom = fragment.bottom - fragment.gap - SAME_EDGE
  const isBelow = ({ top }: Line) => top >= textBottom
  const isAbove = ({ bottom }: Line) => bottom <= textTop
  return [
    ...linesFrom(sentence.endContainer, 'next', fragment, isBelow).map(({ bottom }) => bottom),
    ...linesFrom(sentence.startContainer, 'prev', fragment, isAbove).map(({ top }) => top),
  ]
}

/** The line edges at the near end of a chapter that follows the sentence's or precedes it. */
export function collectNeighborBounds(doc: Document, side: Side, column: Column): number[] {
  const walker = contentWalker(doc.body)
  const first = side === 'next' ? walker.firstChild() : walker.lastChild()
  if (!first) return []
  return linesFrom(first, side, column).map((line) => (side === 'next' ? line.bottom : line.top))
}

/** Sorts edges and keeps one of those that count as the same. */
export function mergeEdges(edges: number[]): number[] {
  const kept: number[] = []
  for (const edge of edges.toSorted((a, b) => a - b)) {
    if (kept.length === 0 || edge - kept.at(-1)! >= SAME_EDGE) kept.push(edge)
  }
  return kept
}

/** The lines of a column, from the one that holds a node on, the nearest first. */
function linesFrom(
  start: Node,
  side: Side,
  column: Column,
  isWanted: (box: Line) => boolean = () => true,
): Line[] {
  const lines: Line[] = []
  const walker = contentWalker(start.ownerDocument!.body)
  walker.currentNode = start
  let node: Node | null = start
  for (let count = 0; node && count < MAX_TEXTS && lines.length <= MAX_LINES; count++) {
    const boxes = [...boxesOf(node)]
    // Other pages lie beside this one, and all that follows lies there too.
    const isFar = ({ left }: DOMRect) => Math.abs(left - column.left) > 2 * window.innerWidth
    if (boxes.length > 0 && boxes.every(isFar)) break
    for (const box of side === 'next' ? boxes : boxes.reverse()) {
      const { left, right } = box
      if (right > left && left < column.right && right > column.left && isWanted(box)) {
        addToLines(lines, box)
      }
    }
    node = side === 'next' ? walker.nextNode() : walker.previousNode()
  }
  return lines.slice(0, MAX_LINES)
}

/** A line can consist of many boxes, some higher or lower than others; no edge may cut any of them. */
function addToLines(lines: Line[], { top, bottom }: Line): void {
  const middle = (top + bottom) / 2
  const line = lines.findLast((other) => other.top < middle && middle < other.bottom)
  if (!line) {
    lines.push({ top, bottom })
    return
  }
  line.top = Math.min(line.top, top)
  line.bottom = Math.max(line.bottom, bottom)
}
