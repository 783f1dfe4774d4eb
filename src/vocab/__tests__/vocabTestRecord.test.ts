/*
 * Checks the stored vocabulary estimate through its asynchronous loader and the synchronous peek
 * that repeats the last result.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { setSetting } from '../../db/database'
import { loadVocabEstimate, peekVocabEstimate } from '../vocabTestRecord'

test('an estimate counts only when it is a size, and is at hand once it was read', async () => {
  // Must come before the first load: undefined means not read yet, null means read but without a
  // usable size.
  expect(peekVocabEstimate()).toBeUndefined()
  expect(await loadVocabEstimate()).toBeNull()
  expect(peekVocabEstimate()).toBeNull()
  for (const [stored, size] of [
    ['{"estimateSize":5200}', 5200],
    ['{"estimateSize":0}', null],
    ['{"estimateSize":"5200"}', null],
    ['{"estimateSize":', null],
  ] as const) {
    await setSetting('vocab_test_latest', stored)
    expect(await loadVocabEstimate()).toBe(size)
    expect(peekVocabEstimate()).toBe(size)
  }
})
