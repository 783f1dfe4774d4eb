import { page } from '../controller/page'
import { isElement } from '../shared/nodeKinds'

/** A part of a text and the class of the span that will hold it. */
export interface TextMark {
  start: number
  end: number
  className: string
  style?: string
}

const XHTML = 'http://www.w3.org/1999/xhtml'
const SILENT_TAGS = /^(?:script|style|noscript|textarea|option|title)$/i

/** What an element says about the words in it. Each question makes the browser compute styles. */
const answers = new WeakMap<Element, boolean>()

/** The texts of a chapter whose words can be coloured and are not yet. */
export function uncoloredTexts(doc: Document): Text[] {
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) {
    const text = walker.currentNode as Text
    const { parentNode: parent } = text
    if (!parent || !isElement(parent) || isMark(parent, 'tcl-')) continue
    if (canHoldSpans(parent)) texts.push(text)
  }
  return texts
}

/** The texts in which staged words are looked for, each in the pieces into which marks and colours cut it. */
export function textsInPieces(doc: Document): Text[][] {
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_ALL)
  const texts: Text[][] = []
  let parent: Element | undefined
  while (walker.nextNode()) {
    const node = walker.currentNode
    if (isElement(node) && isWordMark(node)) continue
    const around = node.nodeType === Node.TEXT_NODE ? homeOf(node) : null
    if (around && around === parent) {
      texts.at(-1)?.push(node as Text)
    } else {
      parent = around && canHoldSpans(around) ? around : undefined
      if (parent) texts.push([node as Text])
    }
  }
  return texts
}

/** The reader must not wait for a whole chapter before the page at hand has its marks. */
export function visibleFirst<T>(doc: Document, items: T[], textOf: (item: T) => Text): T[] {
  const { range } = page.view?.lastLocation ?? {}
  if (range?.startContainer.ownerDocument !== doc) return items
  let [first, end] = [0, items.length]
  while (first < end) {
    const middle = (first + end) >> 1
    const text = textOf(items[middle]!)
    if (range.comparePoint(text, text.length) < 0) first = middle + 1
    else end = middle
  }
  return [...items.slice(first), ...items.slice(0, first)]
}

function isMark(element: Element, kind: 'tcl-' | 'wlm-'): boolean {
  return element.getAttribute('class')?.startsWith(kind) === true
}

/** The nearest element around a text that is no mark. */
export function homeOf(text: Node): Element | null {
  let home = text.parentElement
  while (home && isWordMark(home)) home = home.parentElement
  return home
}

function isWordMark(element: Element): boolean {
  return isMark(element, 'tcl-') || isMark(element, 'wlm-')
}

function canHoldSpans(element: Element): boolean {
  const answer = answers.get(element) ?? holdsRunningText(element)
  answers.set(element, answer)
  return answer
}

function holdsRunningText(element: Element): boolean {
  // Marks stand in running text, where they were put by these very rules.
  if (isWordMark(element)) return true
  // Drawings and formulas do not show such spans at all.
  if (element.namespaceURI !== XHTML || SILENT_TAGS.test(element.localName)) return false
  // The word chips at the end of an article keep their own colour.
  if (element.classList.contains('ne-word')) return false
  const display = element.ownerDocument.defaultView?.getComputedStyle(element).display ?? ''
  // There every span would become a box of its own, and the spaces between them would go.
  return !/flex|grid|box/.test(display)
}

/** Puts parts of a text, given in order, into spans. The text node itself goes. */
export function wrapParts(text: Text, marks: TextMark[]): void {
  const { data, ownerDocument: doc } = text
  const pieces: (string | Element)[] = []
  let position = 0
  for (const { start, end, className, style } of marks) {
    if (start > position) pieces.push(data.slice(position, start))
    const span = createMark(doc, className)
    if (style) span.style.cssText = style
    span.textContent = data.slice(start, end)
    pieces.push(span)
    position = end
  }
  if (position < data.length) pieces.push(data.slice(position))
  text.replaceWith(...pieces)
}

/**
 * Puts a part of a text into a span, across the coloured words in it. The pieces up to its start stay as
 * they are, so that the parts of a text can be wrapped from the last to the first.
 */
export function wrapAcross(pieces: Text[], { start, end, className }: TextMark): void {
  const doc = pieces[0]!.ownerDocument
  const range = doc.createRange()
  let offset = 0
  for (const piece of pieces) {
    const pieceEnd = offset + piece.length
    if (start >= offset && start < pieceEnd) range.setStart(piece, start - offset)
    if (end > offset && end <= pieceEnd) range.setEnd(piece, end - offset)
    offset = pieceEnd
  }
  const [first, last] = [range.startContainer.parentElement!, range.endContainer.parentElement!]
  if (first !== last) {
    // A word that is marked contains whole coloured words, since both end where letters end.
    if (isMark(first, 'tcl-')) range.setStartBefore(first)
    if (isMark(last, 'tcl-')) range.setEndAfter(last)
  }
  range.surroundContents(createMark(doc, className))
}

function createMark(doc: Document, className: string): HTMLElement {
  const span = doc.createElement('span')
  span.className = className
  return span
}
