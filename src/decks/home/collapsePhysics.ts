import { clamp } from '../../utils/clamp'

// The cover's progress runs from 0, expanded, to 1, collapsed. Times are in milliseconds.

export interface TouchSample {
  time: number
  y: number
}

const VELOCITY_WINDOW_MS = 100
/** What is left of a free fling's speed after each millisecond. */
const FLING_DECAY = 0.99
const SPRING_RATE_GAIN = 5.83
const SPRING_MIN_RATE = 0.024
const SPRING_MAX_RATE = 0.15

/** `distance` is positive for a finger that has moved down. */
export function dragProgress(wasCollapsed: boolean, distance: number, travel: number): number {
  const base = Number(wasCollapsed)
  return travel > 0 ? clamp(base - distance / travel, 0, 1) : base
}

/** Whether a released cover collapses, judged by where its fling would end. */
export function settleCollapsed(
  wasCollapsed: boolean,
  distance: number,
  travel: number,
  speed: number,
): boolean {
  if (travel <= 0) return wasCollapsed
  const projected = distance + flingDistance(speed)
  return wasCollapsed ? projected <= travel / 2 : projected < -travel / 2
}

/** In pixels per millisecond, over the end of the movement. */
export function releaseVelocity(samples: readonly TouchSample[]): number {
  const last = samples.at(-1)
  if (!last) return 0
  const first =
    samples.findLast(({ time }) => last.time - time >= VELOCITY_WINDOW_MS) ?? samples[0]!
  return last.time > first.time ? (last.y - first.y) / (last.time - first.time) : 0
}

/** A critically damped spring that starts at `speed`: the distance still to go, by time. */
export function springResidual(distance: number, speed: number): (elapsed: number) => number {
  const rate = springRate(distance, speed)
  return (elapsed) => (distance + (rate * distance - speed) * elapsed) * Math.exp(-rate * elapsed)
}

/** How far a free fling at `speed` travels before it stops. */
function flingDistance(speed: number): number {
  return (speed * FLING_DECAY) / (1 - FLING_DECAY)
}

/** A faster release gets a stiffer spring. */
function springRate(distance: number, speed: number): number {
  return clamp(SPRING_RATE_GAIN * Math.abs(speed / distance), SPRING_MIN_RATE, SPRING_MAX_RATE)
}
