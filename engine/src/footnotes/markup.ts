/** What the reference to a note and the note itself have in common. */

const OPS_NAMESPACE = 'http://www.idpf.org/2007/ops'

/** Elements that stand inside the text of a note, never around the whole of it. */
export const INLINE = 'a, span, sup, sub, em, strong, i, b, small, big'

/** Notes are told apart by numbers, also small Roman ones, letters or signs. */
export const LABEL = String.raw`(?:\d{1,4}|[ivxlc]{2,7}|\p{L}|[*†‡§¶‖#]{1,3})`
const LABEL_AT_MOST = new RegExp(String.raw`^[[(]?${LABEL}?[\])]?[.:]?$`, 'u')

/** True when an element shows no more than the label of a note, or nothing. */
export function readsAsLabel(element: Element): boolean {
  return LABEL_AT_MOST.test(element.textContent.trim()) && !hasPicture(element)
}

export function hasPicture(element: Element): boolean {
  return element.matches('img, svg') || element.querySelector('img, svg') !== null
}

export function blockAround(element: Element): Element {
  let block = element
  while (block.matches(INLINE) && block.parentElement) block = block.parentElement
  return block
}

export function wordsOf(element: Element): { types: Set<string>; roles: Set<string> } {
  // A chapter that had to be parsed as HTML knows no namespaces.
  const types = element.getAttributeNS(OPS_NAMESPACE, 'type') ?? element.getAttribute('epub:type')
  return {
    types: new Set(types?.split(/\s+/)),
    roles: new Set(element.getAttribute('role')?.split(/\s+/)),
  }
}
