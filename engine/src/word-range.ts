import { getDirection } from './paginator/chapter/direction'
import { isElement, isText } from './shared/nodeKinds'
import { isMarkSpan } from './shared/text/markSpan'
import { characterPastSoftHyphens, SOFT_HYPHEN } from './shared/text/softHyphens'
import { hasJoiningApostrophe } from './shared/text/words'
import { withoutTouchArea } from './shared/touchArea'

/** Letters with their accents, digits and what joins them into one word, tested one UTF-16 unit at a time. */
export const WORD_CHAR_RE = /[\p{L}\p{M}\p{N}'_-]/u

export function isWordChar(char: string | undefined): boolean {
  return Boolean(char) && WORD_CHAR_RE.test(char!)
}

/**
 * Widens a range to the word around its start. Elements that begin or end within a word cut it; only the
 * marks that the reader puts on the "whale" of "whale's" do not.
 */
export function expandRangeToWord(range: Range): void {
  const node = enterText(range)
  if (!node) return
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

/**
 * The word under a point of the document's viewport. The selection stays untouched: on Android even
 * one set by a script brings up the system's handles.
 */
export function getWordRangeAtPoint(doc: Document, x: number, y: number): Range | null {
  if (isLookupFree(doc, x, y)) return null
  const range = caretAt(doc, x, y)
  if (!range || !isOnText(range, x, y)) return null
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
  return withoutTouchArea(doc, () => {
    if (typeof doc.caretRangeFromPoint === 'function') return doc.caretRangeFromPoint(x, y)
    const position = doc.caretPositionFromPoint?.(x, y)
    if (!position) return null
    const range = doc.createRange()
    range.setStart(position.offsetNode, position.offset)
    return range
  })
}

/**
 * Whether a point lies on one of the characters beside a caret, or in the space between two lines. The
 * browser finds a caret for every point, also on the margins.
 */
function isOnText(caret: Range, x: number, y: number): boolean {
  const node = enterText(caret)
  if (!node) return false
  const doc = node.ownerDocument
  const characters = doc.createRange()
  characters.setStart(node, Math.max(0, caret.startOffset - 1))
  characters.setEnd(node, Math.min(node.length, caret.startOffset + 1))
  const style = doc.defaultView?.getComputedStyle(node.parentElement!)
  const size = Number.parseFloat(style?.fontSize ?? '') || 0
  const [across, along] = [0.6 * size, 0.3 * size]
  const [slackX, slackY] = getDirection(doc).vertical ? [across, along] : [along, across]
  return [...characters.getClientRects()].some(
    ({ left, right, top, bottom }) =>
      x >= left - slackX && x <= right + slackX && y >= top - slackY && y <= bottom + slackY,
  )
}

/** The text in which a range begins; one that begins before a text is moved to its start. */
function enterText(range: Range): Text | null {
  const { startContainer, startOffset } = range
  if (isText(startContainer)) return startContainer
  const child = startContainer.childNodes[startOffset]
  if (!child || !isText(child)) return null
  range.setStart(child, 0)
  range.collapse(true)
  return child
}

/** Some signs need a look at their neighbours: ’ also closes quotations, and -- is a dash. */
function isInWord(text: string, index: number): boolean {
  if (text[index] === SOFT_HYPHEN) {
    return ([-1, 1] as const).every((step) =>
      isWordChar(characterPastSoftHyphens(text, index, step)),
    )
  }
  const around = text.slice(Math.max(0, index - 1), index + 2)
  if (text[index] === '’') return hasJoiningApostrophe(around)
  return isWordChar(text[index]) && !(text[index] === '-' && around.includes('--'))
}

/** The texts on one side, nearest first, that a mark parts from this one at an apostrophe or a space. */
function textsBeside(text: Text, side: 'previousSibling' | 'nextSibling'): Text[] {
  const next = textBehindMark(text, side)
  if (!next) return []
  const [left, right] = side === 'nextSibling' ? [text, next] : [next, text]
  const joint = left.data.slice(-2) + right.data.slice(0, 2)
  const edge = text.data.at(side === 'nextSibling' ? -1 : 0) ?? ''
  // A tap on a space means the word that it touches.
  const isJoined = hasJoiningApostrophe(joint) || /\s/.test(edge)
  return isJoined ? [next, ...textsBeside(next, side)] : []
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
