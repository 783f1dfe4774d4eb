import { ownTextFilter } from '../src/shared/text/ownText'

/** The text below an element as one string. Blank nodes count too, so every point has an offset. */
export interface TextStream {
  nodes: { node: Text; start: number }[]
  text: string
}

/** A character that the browser shows, with its place in the viewport. */
export interface PlacedChar {
  ch: string
  offset: number
  x: number
  y: number
}

/** Leaves out scripts, styles and the cards below `root`. */
export function buildStream(root: Element): TextStream {
  const show = NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT
  const walker = root.ownerDocument.createTreeWalker(root, show, ownTextFilter)
  const stream: TextStream = { nodes: [], text: '' }
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    stream.nodes.push({ node, start: stream.text.length })
    stream.text += node.data
  }
  return stream
}

/** A point in an element counts as the start of the next text; -1 outside the stream. */
export function pointToStreamOffset(stream: TextStream, container: Node, offset: number): number {
  if (container.nodeType === Node.TEXT_NODE) {
    const entry = stream.nodes.find(({ node }) => node === container)
    return entry ? entry.start + offset : -1
  }
  const point = container.ownerDocument!.createRange()
  point.setStart(container, offset)
  return stream.nodes.find(({ node }) => point.comparePoint(node, 0) >= 0)?.start ?? -1
}

/** Measures every character of the stream now; collapsed white space has no place. */
export function placeChars(stream: TextStream): PlacedChar[] {
  const chars: PlacedChar[] = []
  for (const { node, start } of stream.nodes) {
    for (let i = 0; i < node.length; i++) {
      const { x, y, width, height } = charRect(node, i)
      if (width || height) chars.push({ ch: node.data[i]!, offset: start + i, x, y })
    }
  }
  return chars
}

function charRect(node: Text, i: number): DOMRect {
  const range = node.ownerDocument.createRange()
  range.setStart(node, i)
  range.setEnd(node, i + 1)
  return range.getBoundingClientRect()
}
