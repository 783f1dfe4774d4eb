import { inputPlace, tellBrowser } from '../../../../tests/fixtures/tellBrowser'

type Point = [x: number, y: number]

const FRAME_MS = 16
/** Time as the events tell it, so that speeds are the same on a busy machine. */
let clock = 0

/** A real finger: the browser sees input events, scrolls by itself and decides what can be cancelled. */
export const finger = {
  down(point: Point) {
    clock = Date.now()
    return send('touchStart', point)
  },
  /** Moves in steps of one frame each; with `rest` it then stays for a moment. */
  async drag(from: Point, to: Point, { steps = 8, rest = false } = {}) {
    for (let step = 1; step <= steps; step++) {
      const at = (axis: 0 | 1) => from[axis] + ((to[axis] - from[axis]) * step) / steps
      await send('touchMove', [at(0), at(1)])
      await new Promise(requestAnimationFrame)
    }
    if (!rest) return
    clock += 500
    await send('touchMove', [to[0] + 1, to[1]])
  },
  up: () => send('touchEnd'),
  /** Lifts without waiting for an answer: on a busy machine the wait would make it a long press. */
  async tap(point: Point) {
    // Commands keep their order only once the session stands.
    await tellBrowser('Browser.getVersion')
    await Promise.all([finger.down(point), finger.up()])
  },
  /** Moves as soon as it has touched, for the same reason. */
  async downAndMove(from: Point, to: Point) {
    await tellBrowser('Browser.getVersion')
    await Promise.all([finger.down(from), send('touchMove', to)])
  },
  /** The system takes the touch away, as it does for a gesture of its own. */
  cancel: () => send('touchCancel'),
}

async function send(type: string, point?: Point): Promise<void> {
  clock += FRAME_MS
  const touchPoints = point ? [inputPlace(point)] : []
  await tellBrowser('Input.dispatchTouchEvent', { type, touchPoints, timestamp: clock / 1000 })
}
