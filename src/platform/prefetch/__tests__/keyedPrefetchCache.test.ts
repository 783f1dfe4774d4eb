/*
 * Drives one cache of two slots through a loader and a stamp that the tests control, to show when
 * a kept value is served and what a running load may still store. The cache is shared by all
 * tests, so each starts by announcing a restored backup, which empties it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { announceBackupRestored } from '../../../db/restoreEvent'
import { createKeyedPrefetchCache } from '../keyedPrefetchCache'

const load = vi.fn<(key: string) => Promise<string>>()
/**
 * Goes into both the cache's stamp and the loaded text, so "a1" tells that "a" was loaded under
 * stamp 1.
 */
let stamp: number
const cache = createKeyedPrefetchCache({
  name: 'test',
  keyOf: (key: string) => key,
  stampOf: async () => stamp,
  load,
  maxSlots: 2,
})

beforeEach(() => {
  vi.useRealTimers()
  announceBackupRestored()
  stamp = 1
  load.mockReset()
  load.mockImplementation(async (key) => `${key}${stamp}`)
})

test('a value is loaded once until it is old or its data has changed', async () => {
  expect(await Promise.all([cache.getFresh('a'), cache.getFresh('a')])).toEqual(['a1', 'a1'])
  await cache.getFresh('a')
  expect(load).toHaveBeenCalledTimes(1)
  stamp = 2
  // peek ignores the stamp and is evaluated first, so it still finds the old value.
  expect([cache.peek('a'), await cache.getFresh('a')]).toEqual(['a1', 'a2'])
  // An age must be below the default 300,000 ms, so at exactly that age the third load starts.
  vi.useFakeTimers({ now: Date.now() + 300_000, toFake: ['Date'] })
  await cache.getFresh('a')
  expect(load).toHaveBeenCalledTimes(3)
  await cache.getFresh('b')
  await cache.getFresh('c')
  // Storing "c" makes three entries for two slots, and "a", stored first, goes.
  expect(['a', 'b', 'c'].map(cache.peek)).toEqual([null, 'b2', 'c2'])
})

test.each([
  ['its value is forgotten', () => cache.invalidate('a'), null],
  ['a backup is restored', announceBackupRestored, null],
  ['a newer value is put', () => cache.put('a', 'newer'), 'newer'],
])('a load during which %s keeps nothing', async (_, change, kept) => {
  const loading = cache.getFresh('a')
  // getFresh awaits the stamp before it loads; a change made at once would come before the load.
  await waitFor(() => expect(load).toHaveBeenCalled())
  change()
  expect([await loading, cache.peek('a')]).toEqual(['a1', kept])
})

test('who asks after a change does not get the answer to an earlier call', async () => {
  let finish = () => {}
  load.mockImplementationOnce(async () => {
    await new Promise<void>((done) => {
      finish = done
    })
    return 'older'
  })
  const earlier = cache.getFresh('a')
  await waitFor(() => expect(load).toHaveBeenCalled())
  stamp = 2
  expect(await cache.getFresh('a')).toBe('a2')
  finish()
  expect([await earlier, cache.peek('a')]).toEqual(['older', 'a2'])
})

test('a failure reaches the screen that asks, not the one that looks ahead', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  load.mockRejectedValue(new Error('broken'))
  await expect(cache.getFresh('a')).rejects.toThrow('broken')
  await cache.prefetch('a')
  expect(warn).toHaveBeenCalledTimes(1)
  expect(cache.peek('a')).toBeNull()
})
