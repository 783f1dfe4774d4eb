/*
 * Takes a block's source content out of view and puts it back, leaving the translation in place.
 * Hiding saves direct texts in a weak map and inline display values in attributes; restoring
 * consumes both. An attribute on the block records the state, so repeating either call overwrites
 * nothing saved.
 */
import { TRANSLATION_CLASS } from './textElements'

const HIDDEN_CLASS = 'translation-source-hidden'

/** A text node cannot be hidden, only emptied. */
const emptiedTexts = new WeakMap<Node, string | null>()

/** Hides everything in a translated block but its translation. */
export function hideSource(element: Element): void {
  element.classList.add(HIDDEN_CLASS)
  if (element.hasAttribute('data-original-visibility')) return
  element.setAttribute('data-original-visibility', 'hidden')
  for (const node of element.childNodes) {
    if (node.nodeType === Node.TEXT_NODE && !emptiedTexts.has(node)) {
      emptiedTexts.set(node, node.nodeValue)
      node.nodeValue = ''
    }
  }
  for (const child of sourceChildren(element)) {
    if (child.hasAttribute('data-original-display')) continue
    // An empty inline display is stored as "initial" and comes back as empty, so style sheets
    // decide again; an inline "flex" returns as "flex".
    child.setAttribute('data-original-display', child.style.display || 'initial')
    child.style.display = 'none'
  }
}

export function restoreSource(element: Element): void {
  element.classList.remove(HIDDEN_CLASS)
  if (!element.hasAttribute('data-original-visibility')) return
  element.removeAttribute('data-original-visibility')
  for (const node of element.childNodes) {
    const text = emptiedTexts.get(node)
    // Undefined means nothing was saved for this node; a saved empty string still passes.
    if (text === undefined) continue
    node.nodeValue = text
    emptiedTexts.delete(node)
  }
  for (const child of sourceChildren(element)) {
    const display = child.getAttribute('data-original-display')
    if (display === null) continue
    child.style.display = display === 'initial' ? '' : display
    child.removeAttribute('data-original-display')
  }
}

function sourceChildren(element: Element): HTMLElement[] {
  const children = Array.from(element.children) as HTMLElement[]
  return children.filter((child) => !child.classList.contains(TRANSLATION_CLASS))
}
