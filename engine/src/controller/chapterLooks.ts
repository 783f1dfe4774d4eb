import { isBlank } from '../shared/blankText'
import { BLACK_HEADING_CLASS, TEXT_PICTURE_CLASS } from './readingStyles'

/** Marks what the reading styles cannot tell from the markup alone. */
export function markLooks(doc: Document): void {
  markPicturesInText(doc)
  markBlackHeadings(doc)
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

/** Some books colour their headings black, which a dark page would swallow. */
function markBlackHeadings(doc: Document): void {
  for (const heading of doc.querySelectorAll('h1, h2, h3, h4, h5, h6')) {
    if (doc.defaultView?.getComputedStyle(heading).color === 'rgb(0, 0, 0)') {
      heading.classList.add(BLACK_HEADING_CLASS)
    }
  }
}
