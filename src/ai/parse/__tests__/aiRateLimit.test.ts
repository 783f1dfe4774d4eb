/*
 * Measures the token bucket against a fake clock: ten tokens at once, one more after 3000 ms, and
 * a refusal for whoever would have to wait that long. Each test loads the module anew, so it
 * begins with a full bucket, and `ask` turns every call into a time or an error code.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

let limit: typeof import('../aiRateLimit')
let start: number
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  limit = await import('../aiRateLimit')
  start = performance.now()
})
afterEach(() => vi.useRealTimers())

/** Asks for tokens and notes when each came, or that it did not. */
function ask(count: number): Promise<number | string>[] {
  return Array.from({ length: count }, () =>
    limit.acquireAiToken().then(
      () => performance.now() - start,
      (error) => error.code,
    ),
  )
}
test('ten pass at once, one more at the same moment waits in vain', async () => {
  const asked = ask(11)
  await vi.advanceTimersByTimeAsync(3000)
  expect(await Promise.all(asked)).toEqual([...Array(10).fill(0), 'RATE_LIMITED_LOCAL'])
  // The token due at 3000 ms is still there, so the eleventh caller had already given up.
  expect(limit.tryTakeAiToken()).toBe(true)
})

test('one that comes later gets the next token, and nobody overtakes it', async () => {
  ask(10)
  await vi.advanceTimersByTimeAsync(1500)
  const asked = ask(2)
  await vi.advanceTimersByTimeAsync(1499)
  expect(limit.tryTakeAiToken()).toBe(false)
  await vi.advanceTimersByTimeAsync(3000)
  // The first waits from 1500 to 3000 ms; the second would need the token of 6000 ms.
  expect(await Promise.all(asked)).toEqual([3000, 'RATE_LIMITED_LOCAL'])
})

test('one who leaves the line takes no token', async () => {
  ask(10)
  const left = new AbortController()
  const waiting = limit.acquireAiToken(undefined, left.signal).catch((error) => error.name)
  await vi.advanceTimersByTimeAsync(1000)
  const [open] = ask(1)
  left.abort()
  expect(await waiting).toBe('AbortError')
  await vi.advanceTimersByTimeAsync(2900)
  // A precision of -1 allows less than 5 ms either way.
  expect(await open).toBeCloseTo(3000, -1)
})

test('a pause fills the bucket and no more', async () => {
  ask(10)
  await vi.advanceTimersByTimeAsync(600_000)
  const taken = Array.from({ length: 11 }, limit.tryTakeAiToken)
  // 600 seconds at one token per 3 seconds would be 200.
  expect(taken.filter(Boolean)).toHaveLength(10)
})
