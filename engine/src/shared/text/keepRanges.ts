import { isText } from '../nodeKinds'
import { isMarkSpan } from './markSpan'

/** A boundary point of a range that lies in a text node. */
interface TextBoundary {
  range: Range
  isStart: boolean
  text: Text
  textLength: number
  /** The nearest element around the text that no such change takes away. */
  home: Element
  /** Length of the text in it before the point. */
  offset: number
}

/**
 * Call it before text nodes are cut, or replaced by others with the same text, as when words are wrapped
 * in elements: a range collapses with its node. The returned function puts the ranges back on their
 * letters.
 */
export function keepRanges(doc: Document, ranges: Iterable<Range>): () => void {
  const boundaries = [...new Set(ranges)].flatMap((range) => [
    ...boundaryOf(doc, range, true),
    ...boundaryOf(doc, range, false),
  ])
  // All are looked at before any is put back, since a start can push the end of its range ahead.
  return () => boundaries.filter(isLost).forEach(restore)
}

function boundaryOf(doc: Document, range: Range, isStart: boolean): TextBoundary[] {
  const text = isStart ? range.startContainer : range.endContainer
  let home = text.parentElement
  while (home?.parentElement && isMarkSpan(home)) home = home.parentElement
  if (!home || !isText(text) || text.ownerDocument !== doc) return []
  let offset = isStart ? range.startOffset : range.endOffset
  for (const before of textNodes(home)) {
    if (before === text) break
    offset += before.length
  }
  return [{ range, isStart, text, textLength: text.length, home, offset }]
}

/** The browser itself follows what happens around a text that stays whole. */
function isLost({ range, isStart, text, textLength }: TextBoundary): boolean {
  const container = isStart ? range.startContainer : range.endContainer
  return container !== text || text.length !== textLength
}

function restore({ range, isStart, home, offset }: TextBoundary): void {
  let start = 0
  let last: Text | undefined
  for (const candidate of textNodes(home)) {
    if (last) start += last.length
    last = candidate
    const end = start + candidate.length
    // An end stays behind its last letter, a start goes before its first one.
    if (offset < end || (offset === end && !isStart)) break
  }
  if (!last) return
  const place = Math.min(offset - start, last.length)
  if (isStart) range.setStart(last, place)
  else range.setEnd(last, place)
}

function* textNodes(home: Element): Generator<Text> {
  const walker = home.ownerDocument.createTreeWalker(home, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) yield walker.currentNode as Text
}
