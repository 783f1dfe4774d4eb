/*
 * Checks two ways in which a book analysis fails: bytes that are no book, and a result whose book
 * is gone. Either way the analysis table must stay empty. The fake IndexedDB is imported first, to
 * be in place before the database module loads.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { db } from '../../db/database'
import { analysisOf, saveBookAnalysis, triggerBookAnalysis } from '../bookAnalysis'

test('a book that cannot be analysed is reported as such', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await triggerBookAnalysis(1, new ArrayBuffer(0))).toBe(false)
  expect(log).toHaveBeenCalledWith('[triggerBookAnalysis] Failed for book 1:', expect.any(Error))
  expect(await db.bookAnalysis.count()).toBe(0)
})

test('an analysis that ends after its book was deleted is not stored', async () => {
  const counts = { totalTokens: 1, lemmaFreq: { sea: 1 }, sectionWords: [1] }
  // No test adds book 1, so it counts as deleted.
  const analysis = analysisOf(1, { ...counts, sectionCount: 1, analyzerVersion: 9 })
  await expect(saveBookAnalysis(analysis)).rejects.toThrow('deleted')
  expect(await db.bookAnalysis.count()).toBe(0)
})
