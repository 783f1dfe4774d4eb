import { pageZoom } from '../shared/pageZoom'
import { hasSelection } from '../shared/selection'

/** In pixels of the screen; less is a tap of an unsteady finger. */
const SHORTEST_SWIPE = 40
/** No finger taps without moving at all, and a move that is prevented takes the click away. */
const TAP_TOLERANCE = 5

/** Tells where one finger has swiped to, on all that the returned function is given to listen to. */
export function watchSwipes(
  answer: (direction: 'left' | 'right') => void,
): (target: Document | HTMLElement) => void {
  let start: Touch | undefined
  /** How far the finger has gone to the right, or 0 when it means something else. */
  const distance = ({ changedTouches: [point] }: TouchEvent): number => {
    if (!start || !point || hasSelection()) return 0
    const x = point.screenX - start.screenX
    const y = point.screenY - start.screenY
    return Math.abs(x) > Math.max(TAP_TOLERANCE, Math.abs(y)) ? x : 0
  }

  return (target) => {
    const listen = (name: string, handle: (event: TouchEvent) => void) =>
      target.addEventListener(name, (event) => handle(event as TouchEvent), { passive: false })
    listen('touchstart', ({ touches }) => {
      // Two fingers zoom, each maybe on a page of its own, and then one looks around.
      const isAlone = touches.length === 1 && !isDown(start)
      start = isAlone && pageZoom() === 1 ? touches[0] : undefined
    })
    listen('touchmove', (event) => {
      // Browsers can keep back the start of a finger that comes down on another page.
      if (event.touches.length > 1) start = undefined
      // The browser would take the swipe for a way back out of the book.
      if (distance(event) !== 0 && event.cancelable) event.preventDefault()
    })
    listen('touchend', (event) => {
      const x = event.touches.length === 0 ? distance(event) : 0
      start = undefined
      if (Math.abs(x) >= SHORTEST_SWIPE) answer(x < 0 ? 'left' : 'right')
    })
    listen('touchcancel', () => {
      start = undefined
    })
  }
}

/** A page that has been turned away never hears its finger lift. */
function isDown(touch: Touch | undefined): boolean {
  return Boolean((touch?.target as Node | undefined)?.ownerDocument?.defaultView)
}
