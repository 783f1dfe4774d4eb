const ATTRIBUTE = 'data-nuvik-dom-rev'

/**
 * Tells whoever keeps places or copies of a chapter's text that its text nodes have been replaced:
 * once for each document and pass, after the last change. Attributes alone do not count.
 */
export function bumpDomRev(doc: Document): void {
  const root = doc.documentElement
  const revision = Number.parseInt(root?.getAttribute(ATTRIBUTE) ?? '', 10)
  root?.setAttribute(ATTRIBUTE, String((revision || 0) + 1))
}

/** Takes a mark away and leaves its text, and other marks inside it, in its place. */
export function unwrapKeepChildren(mark: Element): void {
  const parent = mark.parentNode
  mark.replaceWith(...mark.childNodes)
  parent?.normalize()
}
