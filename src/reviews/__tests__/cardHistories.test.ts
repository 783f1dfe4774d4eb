/*
 * Checks that the learned-by-day counts stay right across app starts, with the stored copy used
 * only while it still fits the review log. The steps share one database and one stubbed local
 * storage, so their order matters.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../tests/fixtures/localStorage'
import { db, type RevlogEntry, SEC_PER_DAY } from '../../db/database'

const TODAY = new Date(2025, 4, 7, 12).getTime()

function log(cardId: number, interval = 2 * SEC_PER_DAY): RevlogEntry {
  return { cardId, ease: 3, interval, reviewAt: TODAY } as RevlogEntry
}

test('every start knows what was learned, whatever happened to the reviews since the last', async () => {
  stubLocalStorage()
  const countAfterStart = async () => {
    // Fresh modules lose their in-memory caches, while storage and database remain, as at a real
    // start.
    vi.resetModules()
    const { countLearnedByDay } = await import('../cardHistories')
    return [...(await countLearnedByDay())]
  }
  const id = await db.revlogs.add(log(1))
  expect(await countAfterStart()).toEqual([['2025-05-07', 1]])
  const read = vi.spyOn(IDBObjectStore.prototype, 'getAll')
  expect(await countAfterStart()).toEqual([['2025-05-07', 1]])
  // For the last review alone.
  expect(read).toHaveBeenCalledTimes(1)

  const second = await db.revlogs.add(log(2))
  expect(await countAfterStart()).toEqual([['2025-05-07', 2]])
  await db.revlogs.delete(second)
  expect(await countAfterStart()).toEqual([['2025-05-07', 1]])

  // A backup may bring another review under the same id.
  await db.revlogs.put({ ...log(1, 60), id })
  // Imported only after the last reset, so it is the instance with which the loaded cardHistories
  // registered its listener.
  const { announceBackupRestored } = await import('../../db/restoreEvent')
  announceBackupRestored()
  expect(await countAfterStart()).toEqual([])
})
