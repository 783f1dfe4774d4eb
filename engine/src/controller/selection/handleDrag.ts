import type { ScreenPoint } from '../../protocol'
import { customSelection } from './customSelection'
import { hitTestHandles, type SelectionEnd, setCatchersEnabled } from './handles'
import { lockScroll } from './scrollLock'
import { finalizeCustomSelection, updateCustomRangeToPoint } from './selecting'
import { visibleRects } from './sentenceFragment'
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
  const { active, view, handles, range } = customSelection
  const touch = event.changedTouches[0]
  if (!active || !view || !handles || !range || !touch) return
  const finger = pointOf(touch)
  const which = hitTestHandles(handles, doc, finger)
  if (!which) return
  const anchor = textEdge(range, which) ?? finger
  customSelection.drag = {
    which,
    side: which,
    touchId: touch.identifier,
    ...anchor,
    offset: { x: finger.x - anchor.x, y: finger.y - anchor.y },
  }
  lockScroll(view)
  setCatchersEnabled(handles, false)
  take(event)
}

/** The end moves as far as the finger does, which lies below the text and must not hide it. */
function drag(event: TouchEvent): void {
  const held = customSelection.drag
  if (!held) return
  take(event)
  const touch = touchWithId(event.changedTouches, held.touchId)
  if (!touch) return
  const finger = pointOf(touch)
  held.x = finger.x - held.offset.x
  held.y = finger.y - held.offset.y
  held.side = updateCustomRangeToPoint(held.side, held)
}

function drop(event: TouchEvent): void {
  const held = customSelection.drag
  if (!held) return
  take(event)
  if (!touchWithId(event.changedTouches, held.touchId)) return
  customSelection.drag = null
  finalizeCustomSelection()
}

/** The middle of the text's edge at one end of the selection, a pixel outside it. */
function textEdge(range: Range, end: SelectionEnd): ScreenPoint | null {
  const box = visibleRects(range).at(end === 'start' ? 0 : -1)
  if (!box) return null
  return { x: end === 'start' ? box.left - 1 : box.right + 1, y: (box.top + box.bottom) / 2 }
}

function take(event: TouchEvent): void {
  event.stopImmediatePropagation()
  if (event.cancelable) event.preventDefault()
}
