/*
 * Checks when a value derived from the latest vocabulary test is computed, reused, stored and
 * dropped. Each call of `startApp` makes a cache with empty memory while the stubbed storage lives
 * on, which imitates a restart within one test. The calls of `compute` show whether a value was
 * worked out or came from memory or storage.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { setSetting } from '../../../db/database'
import { announceBackupRestored } from '../../../db/restoreEvent'
import { createPrefetchValueCache } from '../prefetchValueCache'

/**
 * The date stays the same, so a different size is what makes it another test.
 */
const takeTest = (size: number) =>
  setSetting('vocab_test_latest', JSON.stringify({ date: '2024-03-05', estimateSize: size }))

const compute = vi.fn(async () => ({ value: { words: 5 }, snapshotRef: {} as object }))

/** As after a start of the app: only what is stored is left. */
const startApp = () =>
  createPrefetchValueCache({
    name: 'test',
    storageKey: 'test',
    cooldownMs: 0,
    prefetchSkipTtlMs: 60_000,
    empty: { words: 0 },
    compute,
  })

beforeEach(async () => {
  stubLocalStorage()
  // Forgets the calls but not the implementation, so tests that depend on the result set their
  // own.
  compute.mockClear()
  await setSetting('vocab_test_latest', '')
})

test('a value follows the vocabulary test and keeps its identity', async () => {
  const snapshotRef = {}
  compute.mockImplementation(async () => ({ value: { words: 5 }, snapshotRef }))
  const summary = startApp()
  expect([summary.peek(), await summary.getFresh()]).toEqual([null, { words: 0 }])
  expect(compute).not.toHaveBeenCalled()

  await takeTest(8000)
  // Both calls compute, and each gets a new value object. Since `snapshotRef` is the same, the
  // cache must hand out the first object again.
  const [first, second] = [await summary.getFresh(), await summary.getFresh()]
  expect(first).toEqual({ words: 5 })
  expect(second).toBe(first)
  expect(compute).toHaveBeenCalledTimes(2)
})

test('a value is worked out ahead of use only after a test, and when none is recent', async () => {
  onTestFinished(() => void vi.useRealTimers())
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const summary = startApp()
  await summary.prefetch()
  expect([summary.peek(), compute.mock.calls.length]).toEqual([null, 0])

  await takeTest(8000)
  compute.mockRejectedValueOnce(new Error('broken'))
  await summary.prefetch()
  expect([summary.peek(), warn.mock.calls.length]).toEqual([null, 1])
  // The failed attempt was call 1 and left no value, so the next one computes at once. At an age
  // of 59 seconds the value is still recent; at exactly 60 it no longer is.
  for (const [passed, count] of [
    [0, 2],
    [59_000, 2],
    [1_000, 3],
  ] as const) {
    // Only the date is faked, so that the timers the database may rely on keep running.
    vi.useFakeTimers({ now: Date.now() + passed, toFake: ['Date'] })
    await summary.prefetch()
    expect(compute).toHaveBeenCalledTimes(count)
  }
})

test.each([
  ['gives the last value at once', () => {}, 5],
  ['gives none for another test', () => takeTest(9000), 6],
  ['gives none from before a restore', announceBackupRestored, 6],
])('the next start %s, and the new one when asked', async (_, change, latest) => {
  await takeTest(8000)
  compute.mockImplementation(async () => ({ value: { words: 5 }, snapshotRef: {} }))
  await startApp().getFresh()
  await change()
  // From here on `compute` gives 6, so a 5 can only come from what the first start stored.
  compute.mockImplementation(async () => ({ value: { words: 6 }, snapshotRef: {} }))
  const summary = startApp()
  expect((await summary.getLatest()).words).toBe(latest)
  expect((await summary.getFresh()).words).toBe(6)
  expect((await summary.getLatest()).words).toBe(6)
})
