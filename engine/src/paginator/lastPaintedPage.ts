import { isElement, isText } from '../shared/nodeKinds'
import { isBlank } from '../shared/text/blankText'
import { SCROLLS } from './chapter/wideBlocks'

const DRAWN_ELEMENTS = new Set(
  'img svg video audio canvas hr input textarea select iframe object embed'.split(' '),
)
const SELECTION_HANDLES = '.nuvik-handle, .nuvik-catcher'
const TRANSPARENT = new Set(['transparent', 'rgba(0, 0, 0, 0)'])

/**
 * The last page with anything to be seen in a chapter of left-to-right columns, or null when there is
 * nothing. Empty paragraphs and margins at the end get a column of their own, which would otherwise
 * count as a blank page.
 */
export function lastPaintedPage(doc: Document, pageLength: number): number | null {
  const { body, documentElement: root, defaultView: view } = doc
  if (!body || !view || !(pageLength > 0)) return null
  const origin =
    root.getBoundingClientRect().left +
    (Number.parseFloat(view.getComputedStyle(root).paddingLeft) || 0)
  const range = doc.createRange()
  let last = -1

  const pageOf = ({ width, height, right }: DOMRect) =>
    width > 0 && height > 0 ? Math.floor((right - origin - 1) / pageLength) : -1
  // Spaces at the end of any line can hang into the next page.
  const pageOfLastLine = (text: Text) => {
    range.setStart(text, 0)
    range.setEnd(text, text.data.trimEnd().length)
    return Array.from(range.getClientRects(), pageOf).findLast((page) => page >= 0) ?? -1
  }
  const count = (node: Node): boolean => {
    if (!paints(node, view)) return false
    const page = isElement(node)
      ? Math.max(-1, ...Array.from(node.getClientRects(), pageOf))
      : pageOfLastLine(node as Text)
    last = Math.max(last, page)
    return page >= 0
  }
  // The last text need not be on the last page: cells and floats before it can be longer. Only what
  // lies wholly on pages that count already is passed over, which is nearly everything.
  const visit = (element: Element): boolean => {
    let isPainted = false
    for (let node = element.lastChild; node; node = node.previousSibling) {
      const isFilled =
        isElement(node) &&
        !node.hasAttribute(SCROLLS) &&
        (isWithin(node.getBoundingClientRect()) || visit(node))
      // The frame around a text can be longer than the text and does not count.
      if (isFilled || count(node)) isPainted = true
    }
    return isPainted
  }
  const isWithin = (box: DOMRect) => pageOf(box) >= 0 && pageOf(box) <= last
  visit(body)
  // A picture can float out of the box of its paragraph.
  for (const picture of body.querySelectorAll('img, svg, video')) count(picture)
  return last < 0 ? null : last
}

/** True when a chapter has nothing at all to show. Needs styles, but no layout. */
export function isEmptyChapter({ body, defaultView: view }: Document): boolean {
  if (!body || !view) return false
  const hasContent = (node: Node): boolean => {
    if (!isElement(node)) return paints(node, view)
    if (view.getComputedStyle(node).display === 'none') return false
    return (
      [...node.childNodes].some(hasContent) ||
      (node !== body && paints(node, view)) ||
      node.shadowRoot !== null ||
      ['::before', '::after'].some((part) => view.getComputedStyle(node, part).content !== 'none')
    )
  }
  return !hasContent(body)
}

function paints(node: Node, view: Window): boolean {
  if (isText(node)) {
    const parent = node.parentElement
    return !isBlank(node.nodeValue) && !!parent && isVisible(view.getComputedStyle(parent))
  }
  if (!isElement(node) || node.closest(SELECTION_HANDLES)) return false
  const style = view.getComputedStyle(node)
  if (!isVisible(style) || style.position === 'fixed') return false
  return (
    DRAWN_ELEMENTS.has(node.localName.toLowerCase()) ||
    node.hasAttribute(SCROLLS) ||
    !TRANSPARENT.has(style.backgroundColor) ||
    style.backgroundImage !== 'none' ||
    [style.borderTopWidth, style.borderRightWidth, style.borderBottomWidth, style.borderLeftWidth]
      .map(Number.parseFloat)
      .some((width) => width > 0)
  )
}

function isVisible(style: CSSStyleDeclaration): boolean {
  return style.visibility !== 'hidden' && style.visibility !== 'collapse'
}
