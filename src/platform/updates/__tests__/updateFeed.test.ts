/*
 * Checks the rules that decide whether a build is forced to update or merely offered one, and that
 * a feed which fails or hangs can't hold up its caller.
 */
import { expect, test, vi } from 'vitest'
import { isUpdateNewer } from '../checkForUpdate'
import { isForcedUpdate, withTimeout } from '../updateFeed'

// Build 95 with a minimum of 95 may still run; a minimum of 101 is disregarded because the latest
// package is only 100.
test.each([
  { installed: 90, min: 95, latest: 100, forced: true },
  { installed: 95, min: 95, latest: 100, forced: false },
  { installed: 90, min: 0, latest: 100, forced: false },
  { installed: 90, min: 101, latest: 100, forced: false },
  { installed: null, min: 95, latest: 100, forced: false },
  { installed: 90, min: undefined, latest: 100, forced: false },
])('build $installed with a minimum of $min', ({ installed, min, latest, forced }) => {
  expect(isForcedUpdate(installed, min, latest)).toBe(forced)
})

// Only the very build that was ignored is held back: "99" doesn't hide 100.
test('an ignored build is no update, a later one is', () => {
  expect([
    isUpdateNewer(90, 100, '100'),
    isUpdateNewer(90, 100, '99'),
    isUpdateNewer(100, 100, null),
  ]).toEqual([false, true, false])
})

test('a result that fails or never comes counts as none', async () => {
  vi.useFakeTimers()
  const never = withTimeout(new Promise(() => {}), 3000)
  vi.advanceTimersByTime(3000)
  expect(await never).toBeNull()
  expect(await withTimeout(Promise.reject(new Error('offline')), 3000)).toBeNull()
  expect(await withTimeout(Promise.resolve(1), 3000)).toBe(1)
  vi.useRealTimers()
})
