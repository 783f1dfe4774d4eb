import { pageZoom } from '../shared/pageZoom'
import { hasSelection } from '../shared/selection'

/** In pixels of the screen; less is a tap of an unsteady finger. */
const SHORTEST_SWIPE = 40
/** No finger taps without moving at all, and a move that is prevented takes the click away. */
const TAP_TOLERANCE = 5

/** Tells where one finger has swiped to, on the pages as well as beside them. */
export function listenToSwipes(
  target: EventTarget,
  answer: (direction: 'left' | 'right') => void,
): void {
  let start: Touch | undefined
  const listen = (name: string, handle: (event: TouchEvent) => void) =>
    target.addEventListener(name, (event) => handle(event as TouchEvent), { passive: false })
  /** How far the finger has gone to the right, or 0 when it means something else. */
  const distance = ({ changedTouches: [point] }: TouchEvent): number => {
    if (!start || !point || hasSelection()) return 0
    const x = point.screenX - start.screenX
    const y = point.screenY - start.screenY
    return Math.abs(x) > Math.max(TAP_TOLERANCE, Math.abs(y)) ? x : 0
  }

  listen('touchstart', ({ touches }) => {
    // Two fingers zoom, and then one looks around.
    const isZoomed = pageZoom() > 1
    start = touches.length === 1 && !isZoomed ? touches[0] : undefined
  })
  listen('touchmove', (event) => {
    // The browser would take the swipe for a way back out of the book.
    if (distance(event) !== 0 && event.cancelable) event.preventDefault()
  })
  listen('touchend', (event) => {
    const x = distance(event)
    start = undefined
    if (Math.abs(x) >= SHORTEST_SWIPE) answer(x < 0 ? 'left' : 'right')
  })
  listen('touchcancel', () => {
    start = undefined
  })
}
