/*
 * Follows one summary value from before any vocabulary test through two tests, with the snapshot
 * built from an in-memory database. As no cards or reviews are stored, the number of known words
 * equals the estimate of the test.
 */
import 'fake-indexeddb/auto'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tableOf } from '../../../../tests/fixtures/frequencyTable'
import { setSetting } from '../../../db/database'
import { createSnapshotValueCache } from '../snapshotValue'

// Makes a new response for each call, since a body can be read only once.
vi.stubGlobal('fetch', async () => Response.json(tableOf({ run: 1, apple: 2, harpoon: 3 })))

test('a value follows the vocabulary test and keeps its identity', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const empty = { words: 0 }
  const summary = createSnapshotValueCache(empty, ({ totalKnown }) => ({ words: totalKnown }))
  expect([summary.peek(), await summary.getFresh()]).toEqual([null, empty])

  await setSetting('vocab_test_latest', '{"date":"2024-03-05","estimateSize":2}')
  const first = await summary.getFresh()
  vi.setSystemTime(Date.now() + 60_000)
  // `toBe` asks for the same object, not merely an equal one.
  expect(await summary.getFresh()).toBe(first)

  await setSetting('vocab_test_latest', '{"date":"2024-03-05","estimateSize":3}')
  // `first` is looked at again to show that the new value did not overwrite the old object.
  expect([first, await summary.getFresh()]).toEqual([{ words: 2 }, { words: 3 }])
})
