import { contentBoxes } from '../../shared/contentBoxes'
import { isElement } from '../../shared/nodeKinds'

/** The part of a sentence in one column, in the chapter's coordinates. */
export interface SentenceFragment extends LineBoxMetrics {
  left: number
  right: number
  /** Both lie in the middle of the space between two lines. */
  top: number
  bottom: number
}

interface LineBoxMetrics {
  lineHeight: number
  /** The space that a line box leaves above and below its letters. */
  gap: number
}

/**
 * The lines of a sentence in the column that holds the selection. Down a column the boxes go down too;
 * one that begins higher than its predecessor belongs to the next column.
 */
export function getSentenceFragmentRect(
  sentence: Range,
  selection: DOMRect,
): SentenceFragment | null {
  const boxes = visibleRects(sentence)
  // A line at the same height can also be one of the page before.
  const touching = boxes.findIndex(
    ({ left, right, top, bottom }) =>
      bottom >= selection.top &&
      top <= selection.bottom &&
      right >= selection.left &&
      left <= selection.right,
  )
  let first = touching < 0 ? boxes.length - 1 : touching
  let last = first
  const anchor = boxes[first]
  if (!anchor) return null
  // Elements within a line can stand a little higher or lower than its text.
  const tolerance = Math.max(4, anchor.height / 4)
  while (first > 0 && boxes[first - 1]!.top <= boxes[first]!.top + tolerance) first--
  while (last < boxes.length - 1 && boxes[last + 1]!.top >= boxes[last]!.top - tolerance) last++

  const column = boxes.slice(first, last + 1)
  const { lineHeight, gap } = getLineBoxMetrics(sentence)
  return {
    left: Math.min(...column.map(({ left }) => left)),
    right: Math.max(...column.map(({ right }) => right)),
    top: Math.min(...column.map(({ top }) => top)) - gap,
    bottom: Math.max(...column.map(({ bottom }) => bottom)) + gap,
    lineHeight,
    gap,
  }
}

/** Zeros when lines are no higher than their letters. */
function getLineBoxMetrics({ startContainer }: Range): LineBoxMetrics {
  const element = isElement(startContainer) ? startContainer : startContainer.parentElement
  const style = element?.ownerDocument.defaultView?.getComputedStyle(element)
  const fontSize = Number.parseFloat(style?.fontSize ?? '')
  const lineHeight =
    style?.lineHeight === 'normal' ? 1.2 * fontSize : Number.parseFloat(style?.lineHeight ?? '')
  if (!(fontSize > 0 && lineHeight > fontSize)) return { lineHeight: 0, gap: 0 }
  return { lineHeight, gap: (lineHeight - fontSize) / 2 }
}

/** The boxes of a range's text; text that is not displayed has none. */
export function visibleRects(range: Range): DOMRect[] {
  return contentBoxes(range).filter(({ width, height }) => width > 0 && height > 0)
}
