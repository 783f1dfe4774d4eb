import { isMarkSpan } from '../../shared/text/markSpan'

const LISTINGS = 'pre code, pre:is(.snippet, .code, [class*="language-"], [data-language])'

/**
 * The program listings of a chapter. Those with markup of their own, such as colours or references to
 * notes, are left out and keep it.
 */
export function listingsOf(doc: Document): Element[] {
  return [...doc.querySelectorAll(LISTINGS)].filter((listing) =>
    [...listing.querySelectorAll('*')].every(isMarkSpan),
  )
}

/** The language that the markup of a listing names. */
export function languageOf(listing: Element): string | undefined {
  const [, type] = /^(?:text|application)\/(.+)$/.exec(listing.getAttribute('type') ?? '') ?? []
  const { parentElement: parent } = listing
  const name = nameIn(listing) ?? type ?? (parent ? nameIn(parent) : undefined)
  return name?.toLowerCase()
}

function nameIn(element: Element): string | undefined {
  const [, name] = /(?:^|\s)lang(?:uage)?-(\S+)/.exec(element.getAttribute('class') ?? '') ?? []
  return element.getAttribute('data-language') || name
}
