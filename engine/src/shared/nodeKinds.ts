/* Chapters live in frames with classes of their own, so `instanceof` would not know their nodes. */

export function isElement(node: Node): node is Element {
  return node.nodeType === 1
}

/** Text nodes and CDATA sections both count as text. */
export function isText(node: Node): node is Text {
  return node.nodeType === 3 || node.nodeType === 4
}
