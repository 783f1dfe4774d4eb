import { getDirection } from './paginator/chapter/direction'
import { isElement, isText } from './shared/nodeKinds'
import { isMarkSpan } from './shared/text/markSpan'
import { characterPastSoftHyphens, SOFT_HYPHEN } from './shared/text/softHyphens'
import { CHINESE_CHARACTER, hasJoiningApostrophe, WORD_CHARACTER } from './shared/text/words'
import { withoutTouchArea } from './shared/touchArea'

/** Letters with their accents, digits and what joins them into one word, tested one UTF-16 unit at a time. */
export const WORD_CHAR_RE = new RegExp(`['-]|${WORD_CHARACTER.source}`, 'u')

/** An apostrophe in place of a word's first letters, as in "’twas"; no quotation opens with it. */
const CLIPPED_WORD = /^[^\p{L}\p{N}]?’\p{LC}/u

/** The first point of "p.m." or the second of "U.S.A.", with the letters around it. */
const ABBREVIATION_POINT = /(?:^|[^\p{L}])\p{L}\.\p{L}(?:[^\p{L}]|$)/u

export function isWordChar(char: string | undefined): boolean {
  return WORD_CHAR_RE.test(char ?? '')
}

function isChinese(char: string | undefined): boolean {
  return CHINESE_CHARACTER.test(char ?? '')
}

/**
 * Widens a range to the word around its start. Elements that begin or end within a word cut it, except
 * drop capitals and the marks that the reader puts on the "old" of "old-fashioned".
 */
export function expandRangeToWord(range: Range): void {
  const node = enterText(range)
  if (!node) return
  const before = textsBeside(node, 'previousSibling').reverse()
  const texts = [...before, node, ...textsBeside(node, 'nextSibling')]
  const data = texts.map((text) => text.data).join('')
  const nodeStart = before.reduce((length, text) => length + text.length, 0)
  // Between an English word and Chinese, a tap means the English.
  const place = nodeStart + range.startOffset
  const word = wordAround(data, place, isWordChar) ?? wordAround(data, place, isChinese)
  if (!word) return
  let length = 0
  for (const text of texts) {
    const offset = length
    length += text.length
    if (word.start >= offset && word.start < length) range.setStart(text, word.start - offset)
    if (word.end > offset && word.end <= length) range.setEnd(text, word.end - offset)
  }
}

function wordAround(text: string, place: number, isPart: typeof isWordChar) {
  let start = place
  let end = place
  while (isInWord(text, start - 1, isPart)) start--
  while (isInWord(text, end, isPart)) end++
  return start < end ? { start, end } : undefined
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
function isInWord(text: string, index: number, isPart: typeof isWordChar): boolean {
  if (text[index] === SOFT_HYPHEN) {
    return ([-1, 1] as const).every((step) => isPart(characterPastSoftHyphens(text, index, step)))
  }
  const around = text.slice(Math.max(0, index - 1), index + 2)
  if (text[index] === '’') return hasJoiningApostrophe(around) || CLIPPED_WORD.test(around)
  if (text[index] === '.') {
    return ABBREVIATION_POINT.test(text.slice(Math.max(0, index - 2), index + 3))
  }
  return isPart(text[index]) && !(text[index] === '-' && around.includes('--'))
}

/** Whether a text begins with the rest of a word whose capital has an element of its own. */
export function continuesCapital(text: Text): boolean {
  const before = textBeside(text, 'previousSibling')
  return before !== null && isDropCapital(before.parentNode)
}

type Side = 'previousSibling' | 'nextSibling'

/** The texts on one side, nearest first, up to the one with the next space. */
function textsBeside(text: Text, side: Side): Text[] {
  const next = textBeside(text, side)
  if (!next) return []
  return [next, ...(/\s/.test(next.data) ? [] : textsBeside(next, side))]
}

function textBeside(text: Text, side: Side): Text | null {
  const [near, far] =
    side === 'nextSibling' ? (['end', 'start'] as const) : (['start', 'end'] as const)
  let node: Node = text
  while (!node[side] && node.parentElement && isOpenAt(node.parentElement, near)) {
    node = node.parentElement
  }
  let next: Node | null = node[side]
  while (next && isElement(next) && isOpenAt(next, far)) {
    next = side === 'nextSibling' ? next.firstChild : next.lastChild
  }
  return next && isText(next) ? next : null
}

/** Whether a word can go on across an edge of an element. */
function isOpenAt(element: Element, edge: 'start' | 'end'): boolean {
  if (isMarkSpan(element)) return true
  if (edge === 'end') return isDropCapital(element)
  return isDropCapital(element.previousSibling) && element.matches('span, small, b, strong, i, em')
}

/** A capital in an element of its own, which begins the word behind it. */
function isDropCapital(node: Node | null): boolean {
  return node !== null && isElement(node) && /^\s*["'“‘]?\p{Lu}$/u.test(node.textContent)
}
