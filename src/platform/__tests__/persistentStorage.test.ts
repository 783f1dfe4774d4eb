import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { db } from '../../db/schema'
import { sleep } from '../../utils/async'
import { keepStorage } from '../persistentStorage'

test('the browser is asked to keep the storage once there is a card', async () => {
  const persist = vi.fn(async () => false)
  vi.stubGlobal('navigator', { storage: { persist, persisted: async () => false } })
  const asked = keepStorage()
  await sleep(50)
  expect(persist).not.toHaveBeenCalled()
  await db.cards.add(makeCard({ id: 1 }))
  await asked
  expect(persist).toHaveBeenCalledOnce()
})
