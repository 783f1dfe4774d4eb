import { isText } from './shared/nodeKinds'
import { ownTextFilter } from './shared/text/ownText'

/** A range over the walked texts: index of a text and offset in it, for the start and for the end. */
export type RangeMaker = (
  startIndex: number,
  startOffset: number,
  endIndex: number,
  endOffset: number,
) => Range

/** Searches a document's texts, one per text node, and yields its matches one by one. */
export type TextMatcher<T> = (texts: string[], makeRange: RangeMaker) => Iterable<T>

export type TextWalker = typeof textWalker

/** Hands the texts of a document, a range or a node to a matcher and passes on what it finds. */
export function* textWalker<T>(walked: Node | Range, match: TextMatcher<T>): Generator<T> {
  const nodes = 'commonAncestorContainer' in walked ? textsInRange(walked) : [...textsBelow(walked)]
  const makeRange: RangeMaker = (startIndex, startOffset, endIndex, endOffset) => {
    const start = nodes[startIndex]!
    const range = start.ownerDocument.createRange()
    range.setStart(start, startOffset)
    range.setEnd(nodes[endIndex]!, endOffset)
    return range
  }
  yield* match(
    nodes.map((node) => node.data),
    makeRange,
  )
}

function* textsBelow(walked: Node): Generator<Text> {
  const root = (walked as Partial<Document>).body ?? walked
  const show = NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION
  const doc = root.ownerDocument ?? (root as Document)
  const walker = doc.createTreeWalker(root, show, ownTextFilter)
  while (walker.nextNode()) yield walker.currentNode as Text
}

/** A text counts by its first character: one in which the range begins further on is left out. */
function textsInRange(range: Range): Text[] {
  const root = range.commonAncestorContainer
  const texts: Text[] = []
  for (const text of isText(root) ? [root] : textsBelow(root)) {
    const place = range.comparePoint(text, 0)
    if (place > 0) break
    if (place === 0) texts.push(text)
  }
  return texts
}
