/*
 * Exercises the cardify walk as pure data: each step takes a visit and returns a new one, so the
 * tests chain steps and compare results without rendering anything. The last table joins the walk
 * to its snapshot, saving a visit and then asking where the next should begin.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import { findStartPlace, saveCardifySnapshot } from '../cardifySnapshot'
import { afterCard, afterSkip, afterUndo, currentWord, moveOn, startVisit } from '../cardifyVisit'

/**
 * Ids have to differ, since results are kept by id; the text stays the same for all of them.
 */
const wordsOf = (ids: number[]) => ids.map((id) => ({ ...makeStagedWord(), id, createdAt: id }))
const facts = { candidates: new Map(), cardifiedSenses: new Map(), linkInfo: new Map() }
const visitAt = (index: number, createdCount = 0) =>
  startVisit(wordsOf([1, 2, 3]), { index, createdCount, skippedCount: 0 }, facts)

// A new map for each test keeps one saved place from reaching the next.
beforeEach(() => {
  const stored = new Map<string, string>()
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
})

// From index 1, moving on without a result leaves word 2 open; 3 is skipped, the search wraps to
// 1, then returns to 2.
test('the walk wraps round, comes back to a word left open, and ends', () => {
  let visit = visitAt(1)
  const seen = [undefined, 'skip', 'deleted', 'card'].map((result) => {
    visit = moveOn(visit, result as Parameters<typeof moveOn>[1])
    return currentWord(visit)?.id
  })
  expect(seen).toEqual([3, 1, 2, undefined])
})

test('only the last step is undone, and a wordbook is chosen for one word only', () => {
  const senses = [{ pos: 'v.', text: 'Run  Off', exampleEn: '', exampleZh: '' }]
  const skipped = { ...afterSkip(visitAt(0)), destination: { id: 7, name: '六级' } }
  const carded = afterCard(skipped, senses, { cardId: 5, childDeckId: 7 })
  expect(carded).toMatchObject({ index: 2, createdCount: 1, destination: null })
  expect(carded.carried.get('run')).toBe(senses)
  expect(carded.cardifiedSenses.get('Emma\0run')).toEqual(new Set(['run off']))

  // The second undo changes nothing, because one step is remembered; the earlier skip of word 1
  // stays.
  const undone = afterUndo(afterUndo(carded))
  expect(undone).toMatchObject({ index: 1, createdCount: 0, skippedCount: 1, lastDeckId: 7 })
  expect([[...undone.processed], undone.carried.size]).toEqual([[[1, 'skip']], 0])
})

test.each([
  ['the word that was left, in a shorter list', [3, 4, 5], undefined, 0, 2],
  ['the same index when that word is gone', [1, 2, 4], 3, 2, 2],
  ['the first word when the index is gone too', [1], undefined, 0, 2],
  ['the word asked for, with fresh counts', [1, 2, 3], 2, 1, 0],
])('the next visit starts at %s', (_, ids, focusWordId, index, createdCount) => {
  // Saves index 2, word 3 and two created cards.
  saveCardifySnapshot(visitAt(2, 2))
  expect(findStartPlace(wordsOf(ids), focusWordId)).toEqual({
    index,
    createdCount,
    skippedCount: 0,
  })
})
