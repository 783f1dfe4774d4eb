import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { db } from '../../db/database'
import { triggerBookAnalysis } from '../bookAnalysis'

test('a book that cannot be analysed is reported as such', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await triggerBookAnalysis(1, new ArrayBuffer(0))).toBe(false)
  expect(log).toHaveBeenCalledWith('[triggerBookAnalysis] Failed for book 1:', expect.any(Error))
  expect(await db.bookAnalysis.count()).toBe(0)
})
