import { footnoteDialog } from './footnoteDialog'
import { sendToHost } from './hostEvents'
import { nextPage, prevPage } from './navigation'
import { page } from './page'

/** A touchpad keeps sending events while it glides; only a pause ends its gesture. */
const GESTURE_PAUSE_MS = 150

let lastWheelAt = Number.NEGATIVE_INFINITY

/** A mouse cannot swipe, so its wheel turns the pages that lie side by side, one for each gesture. */
export function listenForWheel(doc: Document): void {
  doc.addEventListener('wheel', onWheel, { passive: true })
}

function onWheel(event: WheelEvent): void {
  const { deltaX, deltaY, ctrlKey, timeStamp, view } = event
  // Each chapter's window counts its time from its own start.
  const at = (view ?? window).performance.timeOrigin + timeStamp
  const startsGesture = at - lastWheelAt > GESTURE_PAUSE_MS
  lastWheelAt = at
  if (!startsGesture || ctrlKey || Math.abs(deltaY) <= Math.abs(deltaX)) return
  if (page.cardVisible) {
    // The text scrolls away under the bar of a selection, which closes as after a click beside it.
    if (page.view?.renderer.scrolled) sendToHost('onClick', { x: 0, y: 0 })
    return
  }
  if (scrollsByItself(event)) return
  if (deltaY > 0) nextPage()
  else prevPage()
}

/** Scrolled text and vertical writing follow the wheel already, as do a tall table and a footnote. */
function scrollsByItself(event: WheelEvent): boolean {
  const renderer = page.view?.renderer
  if (renderer?.scrolled || renderer?.scrollProp === 'scrollTop') return true
  return event.composedPath().some((target) => {
    // The target may belong to another frame, where `instanceof` does not hold.
    const element = target as Element
    if (element === footnoteDialog()) return true
    return (
      element.scrollHeight > element.clientHeight && getComputedStyle(element).overflowY === 'auto'
    )
  })
}
