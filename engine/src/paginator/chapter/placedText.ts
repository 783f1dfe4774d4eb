import { setStyles } from './chapterLayout'
import { elementRulesOf } from './styleRules'

/**
 * Books place text on the printed page. Here the places would count from the start of the chapter, and all
 * of it would lie on the first page or between two pages. So blocks with a height of their own return to the
 * flow, and what stood beside a line, as page numbers do, stands at its end. What is placed within a box of
 * the book's own stays there.
 */
export function returnPlacedText(doc: Document): void {
  const rules = elementRulesOf(doc).filter(({ style }) => style.position === 'absolute')
  // An unknown selector in this list spoils none of the others.
  const elements = doc.body.querySelectorAll<HTMLElement>(
    `:is(${['[style*="absolute"]', ...rules.map(({ selectorText }) => selectorText)]})`,
  )
  const placed = [...elements].filter(isPlacedOnPage)
  // Of a placed element, the computed styles do not tell whether the book gave it a height.
  for (const element of placed) setStyles(element, { position: 'static' })
  const beside = placed.filter((element) => {
    const { display, top, bottom } = getComputedStyle(element)
    return display.startsWith('inline') || (top === 'auto' && bottom === 'auto')
  })
  // Others within the element may count their places from it.
  for (const element of placed) setStyles(element, { position: 'relative', inset: 'auto' })
  for (const element of beside) {
    setStyles(element, { float: 'inline-end', 'text-indent': '0', 'margin-inline-start': '0.5em' })
  }
}

/** Neither within a box of the book's own nor kept out of sight on purpose. */
function isPlacedOnPage(element: HTMLElement): boolean {
  if (getComputedStyle(element).position !== 'absolute') return false
  const { right, bottom } = element.getBoundingClientRect()
  return element.offsetParent === element.ownerDocument.body && right > 0 && bottom > 0
}
