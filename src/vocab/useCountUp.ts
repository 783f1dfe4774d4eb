/*
 * Animates a number in one effect per target, keeping the latest value in a ref so that a target
 * that changes midway continues from there.
 */
import { useEffect, useRef, useState } from 'react'
import { prefersReducedMotion } from '../utils/mediaPreferences'

/** A whole number that runs from `start` to `target`, and on to every later target. */
export function useCountUp(target: number, durationMs: number, start = target): number {
  const [shown, setShown] = useState(start)
  const reached = useRef(start)
  useEffect(() => {
    const from = reached.current
    const startedAt = performance.now()
    let frame = 0
    const step = () => {
      const elapsed = prefersReducedMotion() ? durationMs : performance.now() - startedAt
      const rest = Math.max(0, 1 - elapsed / durationMs)
      // Fast at first, then slowing: from 0 to 100, half the time gives 100 - 100 * 0.125, shown
      // as 88.
      reached.current = Math.round(target - (target - from) * rest ** 3)
      setShown(reached.current)
      if (reached.current !== target) frame = requestAnimationFrame(step)
    }
    step()
    return () => cancelAnimationFrame(frame)
  }, [target, durationMs])
  return shown
}
