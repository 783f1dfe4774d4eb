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
const MARK = /^(?:tcl|wlm)-/

/** The texts of a chapter whose words can be wrapped in spans and are not yet in spans of this kind. */
export function markableTexts(doc: Document, kind: 'tcl-' | 'wlm-'): Text[] {
  const hosts = new Map<Element, boolean>()
  const accepts = (parent: Element) => {
    let answer = hosts.get(parent)
    if (answer === undefined) {
      answer = canHoldSpans(parent, kind)
      hosts.set(parent, answer)
    }
    return answer
  }
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) {
    const text = walker.currentNode as Text
    const { parentNode: parent } = text
    if (parent && isElement(parent) && accepts(parent)) texts.push(text)
  }
  return texts
}

function canHoldSpans(element: Element, kind: string): boolean {
  const name = element.getAttribute('class') ?? ''
  if (name.startsWith(kind)) return false
  // Another mark stands in running text, where it was put by these very rules.
  if (MARK.test(name)) return true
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
    const span = doc.createElement('span')
    span.className = className
    if (style) span.style.cssText = style
    span.textContent = data.slice(start, end)
    pieces.push(span)
    position = end
  }
  if (position < data.length) pieces.push(data.slice(position))
  text.replaceWith(...pieces)
}
