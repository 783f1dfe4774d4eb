import { isElement, isText } from './shared/nodeKinds'
import { isBlank } from './shared/text/blankText'

/**
 * Where a point in the text is drawn: the first character to see after it. The caret of the point
 * itself would often sit at the end of the line, column or page before. Any other range, and a point
 * with nothing to see after it, comes back as it is.
 */
export function pointDrawRange(doc: Document | null | undefined, range: Range): Range {
  try {
    return (range.collapsed && characterAfter(doc, range)) || range
  } catch {
    return range
  }
}

/** Top of the line that holds the last character before a point, or null when there is none. */
export function prevCharRectTop(
  doc: Document | null | undefined,
  range: Range | null | undefined,
): number | null {
  try {
    if (!doc || !range?.collapsed || !isText(range.startContainer)) return null
    const node = range.startContainer
    const offset = lastVisibleOffset(node.data.slice(0, range.startOffset))
    if (offset >= 0) return characterTop(node, offset)
    const walker = textWalker(doc, node)
    while (walker?.previousNode()) {
      const before = walker.currentNode as Text
      if (!isBlank(before.data)) return characterTop(before, lastVisibleOffset(before.data))
    }
    return null
  } catch {
    return null
  }
}

function characterAfter(doc: Document | null | undefined, point: Range): Range | null {
  const node = point.startContainer
  const owner = doc ?? node.ownerDocument
  if (!owner) return null
  if (isText(node)) {
    return characterRange(node, point.startOffset) ?? firstCharacter(textWalker(owner, node))
  }
  if (!isElement(node)) return null
  return firstCharacter(owner.createTreeWalker(node, NodeFilter.SHOW_TEXT))
}

/** Walks the chapter's text from a node on; nothing when the node is not part of it. */
function textWalker(doc: Document, from: Text): TreeWalker | null {
  const root = doc.body ?? doc.documentElement
  if (!root?.contains(from)) return null
  const walker = doc.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  walker.currentNode = from
  return walker
}

function firstCharacter(walker: TreeWalker | null): Range | null {
  while (walker?.nextNode()) {
    const range = characterRange(walker.currentNode as Text, 0)
    if (range) return range
  }
  return null
}

/** The first character to see from an offset on, if it is displayed. */
function characterRange(node: Text, from: number): Range | null {
  const skipped = node.data.slice(from).search(/\S/)
  if (skipped < 0) return null
  const range = node.ownerDocument.createRange()
  range.setStart(node, from + skipped)
  range.setEnd(node, from + skipped + 1)
  return range.getClientRects().length > 0 ? range : null
}

function characterTop(node: Text, offset: number): number | null {
  const rect = characterRange(node, offset)?.getClientRects()[0]
  return rect && rect.height > 0 ? rect.top : null
}

function lastVisibleOffset(text: string): number {
  return text.trimEnd().length - 1
}
