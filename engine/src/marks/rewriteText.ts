import { page } from '../controller/page'
import { bumpDomRev } from './domRevision'

/**
 * Runs a pass that replaces text nodes of a chapter without changing its letters, and answers how
 * many it replaced. Highlights, the reading position and whatever else lives in the text stay.
 */
export function rewriteText(doc: Document, pass: () => number): number {
  let replaced = 0
  keepPlaces(doc, () => {
    replaced = pass()
  })
  if (replaced > 0) bumpDomRev(doc)
  return replaced
}

/** For one part of a longer pass, which ends with `bumpDomRev`. */
export function keepPlaces(doc: Document, change: () => void): void {
  const renderer = page.view?.renderer
  if (renderer?.rewriteText) renderer.rewriteText(doc, change)
  else change()
}
