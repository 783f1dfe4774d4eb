import type { ScreenPoint } from '../../protocol'
import { customSelection, endLostSelection } from './customSelection'
import { hitTestHandles, lineEndAt, setCatchersEnabled } from './handles'
import { lockScroll } from './scrollLock'
import { finalizeCustomSelection, updateCustomRangeToPoint } from './selecting'
import { pointOf, touchWithId } from './touches'

/**
 * Lets a finger drag the handles of the selection in a chapter. It takes its touches before any other
 * listener; what is bound to the document later never sees them.
 */
export function attachHandleDragCapture(doc: Document): void {
  const listen = (name: string, handle: (event: TouchEvent) => void) =>
    doc.addEventListener(name, (event) => handle(event as TouchEvent), {
      capture: true,
      passive: false,
    })
  listen('touchstart', (event) => grab(doc, event))
  listen('touchmove', drag)
  listen('touchend', drop)
  listen('touchcancel', drop)
}

function grab(doc: Document, event: TouchEvent): void {
  endLostSelection()
  const { active, view, handles, range } = customSelection
  const touch = event.changedTouches[0]
  if (!active || !view || !handles || !range || !touch) return
  const finger = pointOf(touch)
  const end = hitTestHandles(handles, doc, finger)
  const place = end && lineEndAt(range, end)
  if (!place) return
  const { tip, text } = place
  customSelection.movingEnd = end
  customSelection.drag = {
    touchId: touch.identifier,
    tip,
    toTip: difference(tip, finger),
    toText: difference(text, tip),
  }
  lockScroll(view)
  setCatchersEnabled(handles, false)
  take(event)
}

/** The end of the selection moves as far as the finger, which lies below the text and leaves it free. */
function drag(event: TouchEvent): void {
  const held = customSelection.drag
  if (!held) return
  take(event)
  const touch = touchWithId(event.changedTouches, held.touchId)
  if (!touch) return
  held.tip = sum(pointOf(touch), held.toTip)
  updateCustomRangeToPoint(sum(held.tip, held.toText))
}

function drop(event: TouchEvent): void {
  const held = customSelection.drag
  if (!held) return
  take(event)
  if (!touchWithId(event.changedTouches, held.touchId)) return
  customSelection.drag = null
  finalizeCustomSelection()
}

function sum(a: ScreenPoint, b: ScreenPoint): ScreenPoint {
  return { x: a.x + b.x, y: a.y + b.y }
}

function difference(a: ScreenPoint, b: ScreenPoint): ScreenPoint {
  return { x: a.x - b.x, y: a.y - b.y }
}

function take(event: TouchEvent): void {
  event.stopImmediatePropagation()
  if (event.cancelable) event.preventDefault()
}
