/** A boundary point of a range that lies in a text node. */
interface TextBoundary {
  range: Range
  isStart: boolean
  /** Length of the chapter's text before it. */
  offset: number
}

/**
 * For changes that replace text nodes but keep the text, such as wrapping words in elements. Left
 * alone, a range collapses with its node; the answer puts the ranges back on the letters they stood on.
 */
export function keepRanges(doc: Document, ranges: Iterable<Range>): () => void {
  const boundaries = textBoundaries(doc, ranges)
  return () => restore(doc, boundaries)
}

function textBoundaries(doc: Document, ranges: Iterable<Range>): TextBoundary[] {
  const wanted = [...new Set(ranges)].filter((range) => range.startContainer.ownerDocument === doc)
  if (wanted.length === 0) return []
  const starts = new Map<Node, number>()
  let length = 0
  for (const text of textNodes(doc)) {
    starts.set(text, length)
    length += text.length
  }
  return wanted.flatMap((range) =>
    [true, false].flatMap((isStart) => {
      const start = starts.get(isStart ? range.startContainer : range.endContainer)
      if (start === undefined) return []
      return { range, isStart, offset: start + (isStart ? range.startOffset : range.endOffset) }
    }),
  )
}

function restore(doc: Document, boundaries: TextBoundary[]): void {
  const texts = [...textNodes(doc)]
  const left = boundaries.sort((a, b) => a.offset - b.offset)
  let length = 0
  for (const text of texts) {
    const start = length
    length += text.length
    const isLast = text === texts.at(-1)
    // An end stays behind its last letter, a start goes before its first one.
    const isHere = ({ offset, isStart }: TextBoundary) =>
      offset < length || isLast || (offset === length && !isStart)
    while (left[0] && isHere(left[0])) {
      const { range, isStart, offset } = left.shift()!
      const place = Math.min(offset - start, text.length)
      if (isStart) range.setStart(text, place)
      else range.setEnd(text, place)
    }
  }
}

function* textNodes(doc: Document): Generator<Text> {
  const walker = doc.createTreeWalker(doc.body ?? doc.documentElement, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) yield walker.currentNode as Text
}
