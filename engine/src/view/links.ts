import { isFootnoteReference } from '../footnotes'
import { emit } from './events'
import { goTo } from './navigation'
import type { Reading } from './reading'

const STRIPPED_CLASS = 'nuvik-link-stripped'
const STYLE_ID = 'nuvik-link-strip-style'
const STYLE = `a.${STRIPPED_CLASS} {
  color: inherit !important;
  text-decoration: none !important;
  cursor: text !important;
  -webkit-text-decoration-skip: none !important;
  text-decoration-skip-ink: none !important;
}`

/** What may leave the reader: an address that runs code in the page may not. */
const OUTSIDE_SCHEMES = /^(https?|mailto|tel):/i

/** Makes the links of a neighbouring section look like text; they are rewired once it is current. */
export function stripLinkLooks(doc: Document): void {
  injectStyle(doc)
  for (const a of linksOf(doc)) if (!isNoteLink(a)) a.classList.add(STRIPPED_CLASS)
}

/** Footnote references stay links; every other link becomes plain text that can be looked up. */
export function wireLinks(reading: Reading, doc: Document, index: number): void {
  injectStyle(doc)
  for (const a of linksOf(doc)) {
    if (isNoteLink(a)) {
      a.classList.remove(STRIPPED_CLASS)
      a.addEventListener('click', (event) => {
        event.preventDefault()
        event.stopPropagation()
        follow(reading, a, index).catch((error) => console.error(error))
      })
    } else {
      a.classList.add(STRIPPED_CLASS)
      a.removeAttribute('href')
    }
  }
}

async function follow(reading: Reading, a: Element, index: number): Promise<void> {
  const { book, view } = reading
  const written = a.getAttribute('href') ?? ''
  const href = book.sections[index]?.resolveHref?.(written) ?? written
  if (book.isExternal?.(href)) {
    const unclaimed = emit(view, 'external-link', { a, href })
    if (unclaimed && OUTSIDE_SCHEMES.test(href)) window.open(href, '_blank', 'noopener')
  } else if (emit(view, 'link', { a, href })) await goTo(reading, href)
}

function linksOf(doc: Document): NodeListOf<Element> {
  return doc.querySelectorAll('a[href]')
}

function isNoteLink(a: Element): boolean {
  const { yes, maybe } = isFootnoteReference(a)
  return yes || maybe()
}

function injectStyle(doc: Document): void {
  if (doc.getElementById(STYLE_ID)) return
  const style = doc.createElement('style')
  style.id = STYLE_ID
  style.textContent = STYLE
  ;(doc.head ?? doc.documentElement).append(style)
}
