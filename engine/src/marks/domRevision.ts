const ATTRIBUTE = 'data-nuvik-dom-rev'

/**
 * Announces that text nodes of a chapter have been replaced, for all code that keeps places in its
 * text or copies of it: once for each document and pass, after the last change. Attributes alone do
 * not count.
 */
export function bumpDomRev(doc: Document): void {
  const root = doc.documentElement
  const revision = Number.parseInt(root?.getAttribute(ATTRIBUTE) ?? '', 10)
  root?.setAttribute(ATTRIBUTE, String((revision || 0) + 1))
}
