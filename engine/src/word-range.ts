import { isMarkSpan } from './shared/markSpan'
import { isElement, isText } from './shared/nodeKinds'
import { hasJoiningApostrophe } from './shared/words'

/** Letters, digits and what joins them into one word, tested one UTF-16 unit at a time. */
export const WORD_CHAR_RE = /[\p{L}\p{N}'_-]/u

export function isWordChar(char: string | undefined): boolean {
  return Boolean(char) && WORD_CHAR_RE.test(char!)
}

/**
 * Widens a range to the word around its start, within its text node. Marks of single words end at
 * apostrophes, but "whale's" is one word with and without a mark.
 */
export function expandRangeToWord(range: Range): void {
  if (!isText(range.startContainer)) {
    const child = range.startContainer.childNodes[range.startOffset]
    if (!child || !isText(child)) return
    range.setStart(child, 0)
    range.collapse(true)
  }
  const node = range.startContainer as Text
  const before = textsBeside(node, 'previousSibling').reverse()
  const texts = [...before, node, ...textsBeside(node, 'nextSibling')]
  const data = texts.map((text) => text.data).join('')
  const nodeStart = before.reduce((length, text) => length + text.length, 0)
  const { startOffset, endContainer, endOffset } = range
  let start = nodeStart + startOffset
  let end = nodeStart + (endContainer === node ? endOffset : startOffset)
  while (isInWord(data, start - 1)) start--
  while (isInWord(data, end)) end++
  if (start >= end) return
  let length = 0
  for (const text of texts) {
    const offset = length
    length += text.length
    if (start >= offset && start < length) range.setStart(text, start - offset)
    if (end > offset && end <= length) range.setEnd(text, end - offset)
  }
}

/** The typographic apostrophe also closes quotations, so it counts only between letters. */
function isInWord(text: string, index: number): boolean {
  const char = text[index]
  if (char === '’') return hasJoiningApostrophe(text.slice(Math.max(0, index - 1), index + 2))
  return isWordChar(char)
}

/** The texts on one side, nearest first, that only a mark at an apostrophe parts from this one. */
function textsBeside(text: Text, side: 'previousSibling' | 'nextSibling'): Text[] {
  const next = textBehindMark(text, side)
  if (!next) return []
  const [left, right] = side === 'nextSibling' ? [text, next] : [next, text]
  const joint = left.data.slice(-2) + right.data.slice(0, 2)
  return hasJoiningApostrophe(joint) ? [next, ...textsBeside(next, side)] : []
}

function textBehindMark(text: Text, side: 'previousSibling' | 'nextSibling'): Text | null {
  let node: Node = text
  while (!node[side] && node.parentElement && isMarkSpan(node.parentElement)) {
    node = node.parentElement
  }
  let next: Node | null = node[side]
  while (next && isElement(next) && isMarkSpan(next)) {
    next = side === 'nextSibling' ? next.firstChild : next.lastChild
  }
  return next && isText(next) ? next : null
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
