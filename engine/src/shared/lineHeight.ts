/** In pixels, where nothing can be measured. */
const FALLBACK = 28

/** The distance between two lines of an element's text. */
export function lineHeightOf(element: Element): number {
  const style = element.ownerDocument.defaultView?.getComputedStyle(element)
  return (
    Number.parseFloat(style?.lineHeight ?? '') ||
    1.5 * Number.parseFloat(style?.fontSize ?? '') ||
    FALLBACK
  )
}
