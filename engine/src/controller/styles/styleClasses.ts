import { isBlank } from '../../shared/text/blankText'
import { isMarkSpan } from '../../shared/text/markSpan'
import { brightnessOf, DARK_BELOW } from './brightness'
import {
  BLACK_TEXT_CLASS,
  CENTER_CLASS,
  DARK_TEXT_CLASS,
  INITIAL_CLASS,
  LIGHT_BOX_CLASS,
  TEXT_PICTURE_CLASS,
} from './readingStyles'

const HEADINGS = 'h1, h2, h3, h4, h5, h6'

/** Text that the reading styles leave in the colour of the book. */
const BOOK_COLOURED = `${HEADINGS}, blockquote, blockquote p, td, th, dt, caption, figcaption,
  pre, code, div:not(:has(p, div, table)), span, b, strong, i, em`

const SIDES = [
  'margin-inline-start',
  'margin-inline-end',
  'padding-inline-start',
  'padding-inline-end',
]

/** In em: what a headline needs to show whole words, and what it can spare on any screen. */
const READABLE_WIDTH = 8
const HARMLESS_SIDES = 3

/** A letter behind a quotation mark. */
const LONGEST_INITIAL = 2

const marked = new WeakSet<Document>()

/** Adds the classes by which the reading styles know what the markup alone does not tell. */
export function addStyleClasses(doc: Document): void {
  if (marked.has(doc)) return
  marked.add(doc)
  markPicturesInText(doc)
  markInheritedCentring(doc)
  markInitials(doc)
  limitSides(doc)
  markColours(doc)
}

/** Only a block with nothing but pictures in it is an illustration; others stay paragraphs. */
function markPicturesInText(doc: Document): void {
  const withText = new Map<Element, boolean>()
  for (const picture of doc.querySelectorAll('img')) {
    const block = picture.closest('p, div')
    if (!block) continue
    const hasText = withText.get(block) ?? !isBlank(block.textContent)
    withText.set(block, hasText)
    picture.classList.toggle(TEXT_PICTURE_CLASS, hasText)
  }
}

/** The reader's alignment is set on every paragraph, and would outweigh the centring that one inherits. */
function markInheritedCentring(doc: Document): void {
  const isCentred = (element: Element) => getComputedStyle(element).textAlign.endsWith('center')
  const known = new Map<Element | null, boolean>([[null, false]])
  const standsInCentre = ({ parentElement: parent }: Element): boolean => {
    const answer = known.get(parent) ?? (isCentred(parent!) || standsInCentre(parent!))
    known.set(parent, answer)
    return answer
  }
  const blocks = [...(doc.body?.querySelectorAll('p, div, li, dd, font') ?? [])].filter(
    standsInCentre,
  )
  // With the class they have the book's own alignment, which can be another one after all.
  for (const block of blocks) block.classList.add(CENTER_CLASS)
  const others = blocks.filter((block) => !isCentred(block))
  for (const block of others) block.classList.remove(CENTER_CLASS)
}

/** An indent would part a drop capital from the edge of the text and from the rest of its word. */
function markInitials(doc: Document): void {
  const blocks = [...(doc.body?.querySelectorAll('p, div, li, dd') ?? [])].filter((block) => {
    const first = block.firstElementChild
    if (getComputedStyle(block, '::first-letter').float !== 'none') return true
    const initial = first?.textContent?.trim()
    return (
      !!initial &&
      initial.length <= LONGEST_INITIAL &&
      block.textContent.trimStart().startsWith(initial) &&
      getComputedStyle(first!).float !== 'none'
    )
  })
  for (const block of blocks) block.classList.add(INITIAL_CLASS)
}

/** Books are printed for white pages: on a dark one, dark text and light boxes have to give way. */
function markColours(doc: Document): void {
  const found: [Element, string][] = []
  for (const element of doc.body?.querySelectorAll(':not(img, svg, svg *)') ?? []) {
    if (isMarkSpan(element)) continue
    const { color, backgroundColor } = getComputedStyle(element)
    // Drawings without a ground of their own need the light behind them.
    const isBox = brightnessOf(backgroundColor) >= DARK_BELOW && !isBlank(element.textContent)
    if (isBox) found.push([element, LIGHT_BOX_CLASS])
    if (brightnessOf(color) < DARK_BELOW && element.matches(BOOK_COLOURED)) {
      found.push([element, color === 'rgb(0, 0, 0)' ? BLACK_TEXT_CLASS : DARK_TEXT_CLASS])
    }
  }
  // Not before all are known, or the browser would compute styles anew for each.
  for (const [element, name] of found) element.classList.add(name)
}

/**
 * Margins in em grow with the type of a headline, until a narrow page has no room left for its words.
 * They give way there, each by its share, and stay as the book has them on a page that is wide enough.
 */
function limitSides(doc: Document): void {
  const limits: [HTMLElement, string, string][] = []
  for (const element of doc.body?.querySelectorAll<HTMLElement>(`${HEADINGS}, p, div`) ?? []) {
    const size = fontSizeOf(element)
    const isHeadline = element.matches(HEADINGS) || size > fontSizeOf(element.parentElement!)
    if (!isHeadline) continue
    // Unlike the computed style, it tells lengths from shares of the page, which never grow too wide.
    const styles = element.computedStyleMap?.()
    const sides = SIDES.map((name) => {
      const value = String(styles?.get(name))
      return { name, width: value.endsWith('px') ? Number.parseFloat(value) / size : 0 }
    }).filter(({ width }) => width > 0)
    const total = sides.reduce((sum, { width }) => sum + width, 0)
    if (total <= HARMLESS_SIDES) continue
    for (const { name, width } of sides) {
      const spare = `(100% - ${READABLE_WIDTH}em) * ${width / total}`
      limits.push([element, name, `min(${width}em, max(0px, ${spare}))`])
    }
  }
  for (const [element, name, value] of limits) element.style.setProperty(name, value)
}

function fontSizeOf(element: Element): number {
  return Number.parseFloat(getComputedStyle(element).fontSize)
}
