import { cdp } from 'vitest/browser'

type Point = [x: number, y: number]

/** A real finger: the browser sees input events, scrolls by itself and decides what can be cancelled. */
export const finger = {
  down: (point: Point) => send('touchStart', point),
  /** Moves in small steps, one per frame, and rests at the end when `rest` asks for it. */
  async drag(from: Point, to: Point, { steps = 8, rest = 0 } = {}) {
    for (let step = 1; step <= steps; step++) {
      const at = (axis: 0 | 1) => from[axis] + ((to[axis] - from[axis]) * step) / steps
      await send('touchMove', [at(0), at(1)])
      await new Promise(requestAnimationFrame)
    }
    if (!rest) return
    await new Promise((resolve) => setTimeout(resolve, rest))
    // The speed is that of the last step.
    await send('touchMove', [to[0] - 1, to[1]])
    await new Promise((resolve) => setTimeout(resolve, 50))
    await send('touchMove', to)
  },
  up: () => send('touchEnd'),
  /** The system takes the touch away, as it does for a gesture of its own. */
  cancel: () => send('touchCancel'),
}

async function send(type: string, point?: Point): Promise<void> {
  // The page under test is a scaled frame of the page that the session drives.
  const frame = window.frameElement?.getBoundingClientRect()
  const scale = frame ? frame.width / window.innerWidth : 1
  const touchPoints = point
    ? [{ x: (frame?.left ?? 0) + point[0] * scale, y: (frame?.top ?? 0) + point[1] * scale }]
    : []
  const session = cdp() as unknown as { send(method: string, params: object): Promise<unknown> }
  await session.send('Input.dispatchTouchEvent', { type, touchPoints })
}
