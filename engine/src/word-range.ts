/** Letters, digits and what joins them into one word, tested one UTF-16 unit at a time. */
export const WORD_CHAR_RE = /[\p{L}\p{N}'_-]/u

export function isWordChar(char: string | undefined): boolean {
  return Boolean(char) && WORD_CHAR_RE.test(char!)
}

/** Widens a range, within its text node, to the word around its start. */
export function expandRangeToWord(range: Range): void {
  if (range.startContainer.nodeType !== Node.TEXT_NODE) {
    const child = range.startContainer.childNodes[range.startOffset]
    if (child?.nodeType !== Node.TEXT_NODE) return
    range.setStart(child, 0)
    range.collapse(true)
  }
  const node = range.startContainer as Text
  let start = range.startOffset
  let end = range.collapsed || range.endContainer !== node ? start : range.endOffset
  while (isWordChar(node.data[start - 1])) start--
  while (isWordChar(node.data[end])) end++
  if (start >= end) return
  range.setStart(node, start)
  range.setEnd(node, end)
}

/**
 * The word under a point of the document's viewport. The selection stays untouched: on Android even
 * one set by a script brings up the system's handles.
 */
export function getWordRangeAtPoint(doc: Document, x: number, y: number): Range | null {
  if (isLookupFree(doc, x, y)) return null
  const range = caretAt(doc, x, y)
  if (!range) return null
  expandRangeToWord(range)
  const text = range.toString().trim()
  return text && !/\s/.test(text) ? range : null
}

/** Whether the point hits a text that is there to be read only, such as the end of an article. */
function isLookupFree(doc: Document, x: number, y: number): boolean {
  try {
    return !!doc.elementFromPoint?.(x, y)?.closest('[data-nuvik-no-lookup]')
  } catch {
    // A document that cannot tell still has its words looked up.
    return false
  }
}

/** The place between two characters that a point hits, as a collapsed range. */
export function caretAt(doc: Document, x: number, y: number): Range | null {
  if (typeof doc.caretRangeFromPoint === 'function') return doc.caretRangeFromPoint(x, y)
  const position = doc.caretPositionFromPoint?.(x, y)
  if (!position) return null
  const range = doc.createRange()
  range.setStart(position.offsetNode, position.offset)
  return range
}
