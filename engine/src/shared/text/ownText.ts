import { isElement } from '../nodeKinds'

/** Copies of pages, selection handles, translations and the button to a test, which the reader puts into a chapter. */
const INSERTED = [
  'nuvik-page',
  'nuvik-handle',
  'nuvik-catcher',
  'translated-text',
  'nuvik-article-end',
]

/** Filter of a tree walker over elements and texts that stops only at the texts the book itself shows. */
export function ownTextFilter(node: Node): number {
  if (!isElement(node)) return NodeFilter.FILTER_ACCEPT
  const silent =
    /^(?:script|style)$/i.test(node.tagName) ||
    node.hasAttribute('hidden') ||
    INSERTED.some((className) => node.classList.contains(className))
  return silent ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
}
