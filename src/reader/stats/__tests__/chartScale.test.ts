/*
 * Checks the axis ticks, together with their wording, and the blending of hour colours.
 */
import { expect, test } from 'vitest'
import { durationText, hourColor, timeTicks } from '../chartScale'

test.each([
  [0, '0 30m 1h'],
  [1, '0 15s 30s 45s 1m'],
  [50, '0 15m 30m 45m 1h'],
  [100, '0 30m 1h 1h30m 2h'],
  [6000, '0 18h 36h 54h 72h 90h 108h'],
])('a longest bar of %i minutes has the ticks %s', (minutes, ticks) => {
  // The scale takes milliseconds. Its last tick must reach the longest bar: 6000 minutes are 100
  // hours, and the ticks end at 108h.
  expect(
    timeTicks(minutes * 60_000)
      .map(durationText)
      .join(' '),
  ).toBe(ticks)
})

test('an hour between two colour stops takes more of the nearer one', () => {
  expect(hourColor(0)).toBe('var(--star)')
  expect(hourColor(2)).toBe('color-mix(in srgb, var(--star) 67%, var(--amber))')
})
