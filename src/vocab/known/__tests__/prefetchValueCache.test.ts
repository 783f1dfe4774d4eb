import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { setSetting } from '../../../db/database'
import { createPrefetchValueCache } from '../prefetchValueCache'

test('a value follows the vocabulary test and keeps its identity', async () => {
  const snapshot = {}
  const compute = vi.fn(async () => ({ value: { words: 5 }, snapshotRef: snapshot }))
  const empty = { words: 0 }
  const summary = createPrefetchValueCache({
    name: 'test',
    cooldownMs: 0,
    prefetchSkipTtlMs: 60_000,
    empty,
    compute,
  })
  await summary.prefetch()
  expect([summary.peek(), await summary.getFresh()]).toEqual([null, empty])
  expect(compute).not.toHaveBeenCalled()

  await setSetting('vocab_test_latest', '{"date":"2024-03-05","estimateSize":8000}')
  const [first, second] = [await summary.getFresh(), await summary.getFresh()]
  expect(first).toEqual({ words: 5 })
  expect(second).toBe(first)
  expect(compute).toHaveBeenCalledTimes(2)
  await summary.prefetch()
  expect(compute).toHaveBeenCalledTimes(2)
})
