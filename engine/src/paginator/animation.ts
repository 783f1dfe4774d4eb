import { clamp } from '../shared/clamp'

export function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms))
}

export function nextFrame(): Promise<number> {
  return new Promise((resolve) => requestAnimationFrame(resolve))
}

/** Moves a value from one number to another; false when it was no longer wanted and stopped midway. */
export async function glide(
  from: number,
  to: number,
  duration: number,
  render: (value: number) => void,
  isWanted: () => boolean,
): Promise<boolean> {
  let start: number | undefined
  for (;;) {
    const now = await nextFrame()
    if (!isWanted()) return false
    start ??= now
    const fraction = Math.min(1, (now - start) / duration)
    render(from + (to - from) * easeOutCubic(fraction))
    if (fraction === 1) return true
  }
}

function easeOutCubic(x: number): number {
  return 1 - (1 - x) ** 3
}

/** Rad/s: how hard the page is pulled to its place after a swipe. */
const SNAP_SPRING_OMEGA = 22
const SNAP_SPRING_MAX_MS = 700
/** Px/s. */
const SNAP_SPRING_V_CLAMP = 3000
/** Seconds. Worked out in longer steps, as slow frames would have it, the spring swings ever wider. */
const STABLE_STEP = 0.02

/**
 * Brings a value to rest with a critically damped spring that takes over the speed (px/ms) of the
 * finger. False when it was no longer wanted and stopped midway.
 */
export async function springTo(
  from: number,
  to: number,
  speed: number,
  render: (value: number) => void,
  isWanted: () => boolean,
): Promise<boolean> {
  const omega = SNAP_SPRING_OMEGA
  let x = from
  let v = clamp(speed * 1000, -SNAP_SPRING_V_CLAMP, SNAP_SPRING_V_CLAMP)
  let start: number | undefined
  let last: number | undefined
  for (;;) {
    const now = await nextFrame()
    if (!isWanted()) return false
    start ??= now
    const passed = (now - (last ?? now)) / 1000
    last = now
    const step = passed > 0 ? Math.min(0.05, passed) : 1 / 60
    const parts = Math.ceil(step / STABLE_STEP)
    for (let part = 0; part < parts; part++) {
      v += ((-omega * omega * (x - to) - 2 * omega * v) * step) / parts
      x += (v * step) / parts
    }
    const resting = Math.abs(x - to) < 0.5 && Math.abs(v) < 20
    if (resting || now - start > SNAP_SPRING_MAX_MS) {
      render(to)
      return true
    }
    render(x)
  }
}
