import { bumpDomRev } from './domRevision'

/**
 * Runs a pass that replaces text nodes of a chapter without changing its letters, and answers how
 * many it replaced. Highlights, the reading position and whatever else lives in the text stay.
 */
export function rewriteText(doc: Document, pass: () => number): number {
  const replaced = pass()
  if (replaced > 0) bumpDomRev(doc)
  return replaced
}
