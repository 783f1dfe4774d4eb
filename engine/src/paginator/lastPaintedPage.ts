import { isBlank } from '../shared/blankText'

const DRAWN_ELEMENTS = new Set(
  'img svg video canvas hr input textarea select iframe object embed'.split(' '),
)
const SELECTION_HANDLES = '.nuvik-handle, .nuvik-catcher'
const TRANSPARENT = new Set(['transparent', 'rgba(0, 0, 0, 0)'])

/**
 * The page that holds the last thing to be seen in a chapter of left-to-right columns, or null when
 * there is nothing. Empty paragraphs and margins at the end get a column of their own, which would
 * otherwise count as a blank page.
 */
export function lastPaintedPage(doc: Document, pageLength: number): number | null {
  const { body, documentElement: root, defaultView: view } = doc
  if (!body || !view || !(pageLength > 0)) return null
  const origin =
    root.getBoundingClientRect().left +
    (Number.parseFloat(view.getComputedStyle(root).paddingLeft) || 0)
  const range = doc.createRange()
  for (let node = previousNode(body, body); node; node = previousNode(node, body)) {
    if (!paints(node, view)) continue
    if (node.nodeType === Node.ELEMENT_NODE) range.selectNode(node)
    else range.selectNodeContents(node)
    let page = -1
    for (const rect of range.getClientRects()) {
      if (!(rect.width > 0 && rect.height > 0)) continue
      page = Math.max(page, Math.floor((rect.right - origin - 1) / pageLength))
    }
    if (page >= 0) return page
  }
  return null
}

/** The body's nodes from last to first, children before their parent. */
function previousNode(node: Node, body: HTMLElement): Node | null {
  if (node === body) return body.hasChildNodes() ? deepestLast(body) : null
  if (node.previousSibling) return deepestLast(node.previousSibling)
  return node.parentNode === body ? null : node.parentNode
}

function deepestLast(node: Node): Node {
  let last = node
  while (last.lastChild) last = last.lastChild
  return last
}

function paints(node: Node, view: Window): boolean {
  if (node.nodeType === Node.TEXT_NODE) {
    const parent = node.parentElement
    return !isBlank(node.nodeValue) && !!parent && isVisible(view.getComputedStyle(parent))
  }
  if (node.nodeType !== Node.ELEMENT_NODE) return false
  const element = node as Element
  if (element.closest(SELECTION_HANDLES)) return false
  const style = view.getComputedStyle(element)
  if (!isVisible(style) || style.position === 'fixed') return false
  return (
    DRAWN_ELEMENTS.has(element.localName.toLowerCase()) ||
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
