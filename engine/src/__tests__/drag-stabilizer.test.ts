/*
 * Checks the smoothing of a dragged position against a clock that the tests move by hand. Each
 * update takes the raw position and returns the one to draw, which depends on the updates and the
 * time before it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DragStabilizer } from '../drag-stabilizer'

// Replaces nothing but `performance`, so its clock stands still until a test advances it.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance'] })
})
afterEach(() => {
  vi.useRealTimers()
})

test('the first move is drawn as it is, the next ones smoothed by their speed', () => {
  const drag = new DragStabilizer()
  drag.reset(-400)
  vi.advanceTimersByTime(70)
  expect(drag.update(-393)).toBe(-393)
  // No time has passed since the last update, yet the drawn position covers 0.596 of the 3 units.
  expect(drag.update(-390)).toBeCloseTo(-393 + 0.596, 3)
})

test('a drag follows closely, stays within its input and never turns back', () => {
  const drag = new DragStabilizer({ beta: 0.08 })
  let drawn = drag.update(0)
  for (let frame = 1; frame <= 60; frame++) {
    vi.advanceTimersByTime(16)
    const next = drag.update(frame * 20)
    expect(next).toBeGreaterThan(drawn)
    expect(next).toBeLessThan(frame * 20)
    drawn = next
  }
  // The input gains 20 units every 16 ms, so the drawn position may trail by less than a quarter
  // of one step.
  expect(60 * 20 - drawn).toBeLessThan(5)
  vi.advanceTimersByTime(5000)
  const late = drag.update(1200)
  expect(late).toBeGreaterThan(drawn)
  expect(late).toBeLessThan(1200)
})
