/** Places in a block's text; offsets count UTF-16 units of its text nodes. */
interface SelectionOffsets {
  selStart: number
  selEnd: number
}

export function resolveSelectionOffsets(root: Element, range: Range): SelectionOffsets {
  const probe = root.ownerDocument.createRange()
  probe.selectNodeContents(root)
  probe.setEnd(range.startContainer, range.startOffset)
  const selStart = probe.toString().length
  probe.setEnd(range.endContainer, range.endOffset)
  return { selStart, selEnd: probe.toString().length }
}

/** Begins at its first letter and ends behind its last one; nothing beyond the text. */
export function rangeFromTextOffsets(root: Element, start: number, end: number): Range | null {
  const doc = root.ownerDocument
  const walker = doc.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION)
  let range: Range | null = null
  let length = 0
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const before = length
    length += node.length
    if (!range && length > start) {
      range = doc.createRange()
      range.setStart(node, start - before)
      range.setEnd(node, node.length)
    }
    if (range && length >= end) {
      range.setEnd(node, end - before)
      break
    }
  }
  return range
}
