import { isFootnoteReference } from '../footnotes'
import { addStyleOnce } from '../shared/chapterRoot'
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

/** Drawings write their links in another namespace, and pictures can have links for their parts. */
const LINKS = 'a[*|href], area[href]'

/** What may leave the reader: a URL that runs code in the page may not. */
const OUTSIDE_SCHEMES = /^(https?|mailto|tel):/i

/**
 * Links of a neighbouring section look like text until the section is current and they are wired.
 */
export function hideLinkStyles(doc: Document): void {
  const { others } = linksOf(doc)
  ensureLinkCss(doc)
  for (const a of others) a.classList.add(STRIPPED_CLASS)
}

export function ensureLinkCss(doc: Document): void {
  addStyleOnce(doc, STYLE_ID, STYLE)
}

/** Footnote references stay links; every other link becomes plain text that can be looked up. */
export function wireLinks(reading: Reading, doc: Document, index: number): void {
  const { references, others } = linksOf(doc)
  ensureLinkCss(doc)
  for (const a of references) {
    a.classList.remove(STRIPPED_CLASS)
    a.addEventListener('click', (event) => {
      event.preventDefault()
      event.stopPropagation()
      follow(reading, a, index).catch((error) => console.error(error))
    })
  }
  for (const a of others) {
    a.classList.add(STRIPPED_CLASS)
    for (const href of hrefsOf(a)) a.removeAttributeNode(href)
  }
}

/**
 * A chapter's frame never goes anywhere. Links that `wireLinks` cannot find (made by an animation, in a
 * shadow tree or in an inner frame) and forms could load any page into it, the app included.
 */
export function cancelNavigation(doc: Document): void {
  doc.addEventListener('click', cancelLinkClick, true)
  doc.addEventListener('submit', cancel, true)
  for (const frame of doc.querySelectorAll('iframe')) {
    if (frame.contentDocument) cancelNavigation(frame.contentDocument)
  }
}

function cancelLinkClick(event: Event): void {
  const isLink = (target: EventTarget) => /^(a|area)$/.test(String((target as Element).localName))
  if (event.composedPath().some(isLink)) cancel(event)
}

function cancel(event: Event): void {
  event.preventDefault()
}

async function follow(reading: Reading, a: Element, index: number): Promise<void> {
  const { book, view } = reading
  const written = hrefsOf(a)[0]?.value ?? ''
  const href = book.sections[index]?.resolveHref?.(written) ?? written
  if (book.isExternal?.(href)) {
    const unclaimed = emit(view, 'external-link', { a, href })
    if (unclaimed && OUTSIDE_SCHEMES.test(href)) window.open(href, '_blank', 'noopener')
  } else if (emit(view, 'link', { a, href })) await goTo(reading, href)
}

/** All are looked at before any is changed, or the browser would compute styles anew for each. */
function linksOf(doc: Document): { references: Element[]; others: Element[] } {
  const references: Element[] = []
  const others: Element[] = []
  for (const a of doc.querySelectorAll(LINKS)) {
    const { yes, maybe } = isFootnoteReference(a)
    const kind = yes || maybe() ? references : others
    kind.push(a)
  }
  return { references, others }
}

function hrefsOf(a: Element): Attr[] {
  return Array.from(a.attributes).filter(({ localName }) => localName === 'href')
}
