import type { DocumentTouch } from '../shared/renderer'
import type { ViewEvents } from '../view'
import { getWordRangeAtPoint } from '../word-range'
import { framePlacement, toChapterPoint, toFractions } from './frameGeometry'
import { sendToHost } from './hostEvents'
import { page, shownChapters } from './page'
import { isClickSuppressed } from './selection/customSelection'
import { handleSelection } from './selection/payload'

/** Looks up the tapped word, or reports a tap that hits none. */
export function onClickView({ x, y, index }: ViewEvents['click-view']): void {
  const { view, chapter, cardVisible } = page
  const tapped = shownChapters().find((content) => index !== null && content.index === index)
  const doc = tapped?.doc ?? chapter?.doc
  if (!view || !doc || isClickSuppressed()) return
  if (!cardVisible) {
    // What has just been selected is reported by the selection itself.
    if (doc.getSelection()?.isCollapsed === false) return
    // A margin belongs to no chapter, though text can go on there out of sight.
    if (index !== null) {
      const point = toChapterPoint(framePlacement(doc), { x, y })
      const word = getWordRangeAtPoint(doc, point.x, point.y)
      if (word) {
        handleSelection(view, doc, index, word, 'tap')
        return
      }
    }
  }
  sendToHost('onClick', toFractions({ x, y }))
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
  sendToHost('onPullUp')
}

function isSideways(): boolean {
  return page.view !== undefined && page.view.renderer.scrollProp !== 'scrollTop'
}
