/*
 * Checks, on an in-memory IndexedDB, that `keepStorage` waits for a first book before it calls
 * `persist`.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { saveEpub } from '../../db/database'
import { sleep } from '../../utils/async'
import { keepStorage } from '../persistentStorage'

test('the browser is asked to keep the storage once there is a book', async () => {
  const persist = vi.fn(async () => false)
  vi.stubGlobal('navigator', { storage: { persist, persisted: async () => false } })
  const asked = keepStorage()
  // Leaves time for a premature request, which the next line would otherwise miss.
  await sleep(50)
  expect(persist).not.toHaveBeenCalled()
  await saveEpub(new File(['text'], 'emma.txt'), {
    title: 'Emma',
    author: '',
    coverUrl: '',
  })
  await asked
  expect(persist).toHaveBeenCalledOnce()
})
