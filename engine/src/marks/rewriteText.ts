import { openViews, page } from '../controller/page'
import { keepNativeSelection } from '../controller/selection/nativeSelection'
import { keepRanges } from '../shared/text/keepRanges'
import { bumpDomRev } from './domRevision'

/**
 * Runs a pass that replaces text nodes of a chapter without changing its letters, and returns how
 * many it replaced. Highlights, selections, the reading position and other ranges in the text stay.
 */
export function rewriteText(doc: Document, pass: () => number): number {
  const replaced = keepingPlaces(doc, pass)
  if (replaced > 0) bumpDomRev(doc)
  return replaced
}

/** For one part of a longer pass, which ends with `bumpDomRev`. */
export function keepingPlaces<T>(doc: Document, change: () => T): T {
  const putBack = openViews().map(({ renderer }) => renderer.keepText?.(doc))
  // The renderer keeps its anchor, which after a jump is not the page that it has reported.
  const visible = page.view?.lastLocation?.range
  const putPageBack = keepRanges(doc, visible ? [visible] : [])
  const selectAgain = keepNativeSelection(doc)
  try {
    return change()
  } finally {
    for (const restore of putBack) restore?.()
    putPageBack()
    selectAgain()
  }
}
