/** Marks the span that holds a translation; the book's own text is read around it. */
export const TRANSLATION_CLASS = 'translated-text'

const UNTRANSLATED = new Set(['pre', 'code', 'math', 'style', 'script'])
const DEEPEST_LEVEL = 15

/** The blocks below an element that are translated as a whole. */
export function textElements(root: Element, level = 0): Element[] {
  return Array.from(root.children).flatMap((child) => {
    if (UNTRANSLATED.has(child.tagName.toLowerCase())) return []
    if (child.classList.contains(TRANSLATION_CLASS)) return []
    if (child.childElementCount === 0) return hasText(child) ? [child] : []
    if (holdsTextItself(child)) return [child]
    return level < DEEPEST_LEVEL ? textElements(child, level + 1) : []
  })
}

function holdsTextItself(element: Element): boolean {
  return Array.from(element.childNodes).some(
    (node) =>
      (node.nodeType === Node.TEXT_NODE && hasText(node)) ||
      (node as Partial<Element>).tagName === 'SPAN',
  )
}

function hasText(node: Node): boolean {
  return Boolean(node.textContent?.trim())
}
