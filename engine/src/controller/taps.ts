import type { DocumentTouch } from '../shared/renderer'
import { withoutSoftHyphens } from '../shared/text/softHyphens'
import type { View, ViewEvents } from '../view'
import { getWordRangeAtPoint } from '../word-range'
import { underlineWord } from './annotations/lookupHighlight'
import { framePlacement, toChapterPoint, toFractions } from './frameGeometry'
import { sendToHost } from './hostEvents'
import { page } from './page'
import { isClickSuppressed } from './selection/customSelection'
import { handleSelection } from './selection/payload'

let pendingReport: (() => void) | undefined

/** Looks up the tapped word, or reports a tap that hits none. */
export function onClickView(view: View, { x, y, index }: ViewEvents['click-view']): void {
  pendingReport?.()
  const tapped = view.renderer.getContents().find((content) => content.index === index)
  const doc = tapped?.doc ?? page.chapter?.doc
  if (!doc || isClickSuppressed()) return
  if (!page.cardVisible) {
    // What has just been selected is reported by the selection itself.
    if (doc.getSelection()?.isCollapsed === false) return
    // A margin belongs to no chapter, though text can go on there out of sight.
    if (index !== null) {
      const point = toChapterPoint(framePlacement(doc), { x, y })
      const word = getWordRangeAtPoint(doc, point.x, point.y)
      if (word) {
        lookUp(doc, word, () => handleSelection(view, doc, index, word, 'tap'))
        return
      }
    }
    // The page's bars stay as they are while a note lies over them.
    if (view === page.note) return
  }
  sendToHost('onClick', toFractions({ x, y }))
}

/**
 * The underline is painted before the report is made: measuring the sentence, and all that the app then
 * does, keep a slow phone busy for several frames.
 */
function lookUp(doc: Document, word: Range, report: () => void): void {
  // A second tap must find the card open, however soon it comes.
  page.cardVisible = true
  if (page.looksUpTaps) {
    sendToHost('onWordTap', { text: withoutSoftHyphens(word.toString()) })
    underlineWord(doc, word)
  }
  const reportOnce = () => {
    if (pendingReport !== reportOnce) return
    pendingReport = undefined
    if (doc.defaultView) report()
    else page.cardVisible = false
  }
  pendingReport = reportOnce
  requestAnimationFrame(() => setTimeout(reportOnce))
}

const PULL_UP_PX = 60

let hasPulledUp = false

export function onTouchStart(): void {
  hasPulledUp = false
}

/** In flows that turn pages sideways, a long upward stroke is a gesture of its own. */
export function onTouchMove({ touchState }: DocumentTouch): void {
  if (!isSideways() || hasPulledUp || touchState?.direction !== 'vertical') return
  if (touchState.delta.y >= -PULL_UP_PX) return
  hasPulledUp = true
  pullUp()
}

export function pullUp(): void {
  sendToHost('onPullUp')
}

function isSideways(): boolean {
  return page.view !== undefined && page.view.renderer.scrollProp !== 'scrollTop'
}
