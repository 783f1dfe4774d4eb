import { isText } from './nodeKinds'

const PICTURES = /^(?:img|svg|video|canvas|object)$/i

/**
 * The boxes of the text and the pictures in a range. The range itself would also report the elements
 * that lie wholly within it, such as marked words, as boxes around their contents.
 */
export function contentBoxes(range: Range, measure = boxesOf): DOMRect[] {
  const { startContainer: start, commonAncestorContainer: root } = range
  if (isText(root)) return [...measure(root, range)]
  const walker = contentWalker(root)
  // Everything before it would only cost time.
  if (isText(start)) walker.currentNode = start
  const boxes: DOMRect[] = []
  let hasBegun = false
  let node = isText(start) ? start : walker.nextNode()
  for (; node; node = walker.nextNode()) {
    const isInside = range.intersectsNode(node)
    if (isInside) boxes.push(...measure(node, range))
    else if (hasBegun) break
    hasBegun ||= isInside
  }
  return boxes
}

/** Stops at texts and pictures. */
export function contentWalker(root: Node): TreeWalker {
  const doc = root.ownerDocument ?? (root as Document)
  return doc.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    if (isText(node)) return NodeFilter.FILTER_ACCEPT
    return PICTURES.test((node as Element).localName)
      ? NodeFilter.FILTER_ACCEPT
      : NodeFilter.FILTER_SKIP
  })
}

/** The first text or picture to be seen from a node on, and its box. */
export function nextContent(from: Node): { node: Node; box: DOMRect } | undefined {
  const walker = contentWalker(from.ownerDocument!)
  walker.currentNode = from
  const isContent = isText(from) || PICTURES.test((from as Element).localName)
  for (let node = isContent ? from : walker.nextNode(); node; node = walker.nextNode()) {
    const box = [...boxesOf(node)].find(isVisible)
    if (box) return { node, box }
  }
  return undefined
}

export function isVisible({ width, height }: DOMRect): boolean {
  return width > 0 && height > 0
}

/** The boxes of one text or picture; of a text only the part that lies in the range. */
export function boxesOf(node: Node, range?: Range): Iterable<DOMRect> {
  if (!isText(node)) return (node as Element).getClientRects()
  const piece = node.ownerDocument.createRange()
  piece.selectNodeContents(node)
  if (node === range?.startContainer) piece.setStart(node, range.startOffset)
  if (node === range?.endContainer) piece.setEnd(node, range.endOffset)
  return piece.collapsed ? [] : piece.getClientRects()
}
