/*
 * Picks one finger out of a touch list by its identifier, undefined when it is not there, and
 * gives a touch's place in viewport coordinates.
 */
import type { ScreenPoint } from '../../protocol'

export function touchWithId(touches: TouchList, id: number | null): Touch | undefined {
  return [...touches].find(({ identifier }) => identifier === id)
}

export function pointOf({ clientX, clientY }: Touch): ScreenPoint {
  return { x: clientX, y: clientY }
}
