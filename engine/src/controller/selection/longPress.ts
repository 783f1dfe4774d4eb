import type { ScreenPoint } from '../../protocol'
import type { View } from '../../view'
import { clearCustomSelection, customSelection } from './customSelection'
import { hitTestHandles } from './handles'
import { getScrollContainer } from './scrollLock'
import {
  beginCustomSelection,
  finalizeCustomSelection,
  updateCustomRangeToPoint,
} from './selecting'
import { pointOf, touchWithId } from './touches'

/** Longer than the system's own, since a reading finger often rests on the page. */
const LONG_PRESS_MS = 500
/** A finger that goes further than this is not pressing. */
const MOVE_TOLERANCE = 12

interface Press {
  origin: ScreenPoint
  touchId: number
  timer: number
  /** Stops the watch for scrolling. */
  ended: AbortController
}

/**
 * A long press selects the word under it, and the same finger can go on to extend the selection. Once
 * that finger has lifted, a touch beside the handles ends the selection.
 */
export function listenForLongPress(view: View, doc: Document, index: number): void {
  let press: Press | null = null

  const cancel = () => {
    clearTimeout(press?.timer)
    press?.ended.abort()
    press = null
  }

  const start = (event: TouchEvent) => {
    cancel()
    const [touch] = event.touches
    if (!touch || customSelection.drag) return
    const origin = pointOf(touch)
    if (customSelection.active) {
      const isOnHandle = hitTestHandles(customSelection.handles, doc, origin) !== null
      if (customSelection.originTouchId === null && !isOnHandle) clearCustomSelection(true)
      return
    }
    if (event.touches.length > 1) return
    const touchId = touch.identifier
    const timer = window.setTimeout(() => {
      cancel()
      beginCustomSelection(view, doc, index, origin, touchId)
    }, LONG_PRESS_MS)
    press = { origin, touchId, timer, ended: new AbortController() }
    getScrollContainer(view)?.addEventListener('scroll', cancel, { signal: press.ended.signal })
  }

  const move = (event: TouchEvent) => {
    const pressing = press && touchWithId(event.touches, press.touchId)
    if (press && pressing && distance(press.origin, pointOf(pressing)) > MOVE_TOLERANCE) cancel()

    const { active, originTouchId } = customSelection
    const extending = active && touchWithId(event.touches, originTouchId)
    if (!extending) return
    if (event.cancelable) event.preventDefault()
    updateCustomRangeToPoint(pointOf(extending))
  }

  const end = (event: TouchEvent) => {
    cancel()
    if (!touchWithId(event.changedTouches, customSelection.originTouchId)) return
    customSelection.originTouchId = null
    finalizeCustomSelection()
  }

  doc.addEventListener('touchstart', start, { passive: true })
  doc.addEventListener('touchmove', move, { passive: false })
  doc.addEventListener('touchend', end)
  doc.addEventListener('touchcancel', end)
}

function distance(a: ScreenPoint, b: ScreenPoint): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
