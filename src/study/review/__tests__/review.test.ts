/*
 * Checks the stored board of hard words, its summary, the undo of a drill answer and the parsing
 * of the limit. Only the first test uses the database, held in memory by fake-indexeddb; the
 * others call pure functions. That first test is a sequence in which each visit depends on the
 * boards stored by the visits before it.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { db } from '../../../db/database'
import { addDays } from '../../../utils/time/days'
import {
  dismissHardWordTipToday,
  type HardWordRankChange,
  parseHardWordBoard,
  summarizeBoardChanges,
  updateHardWordBoard,
} from '../hardWordBoard'
import { answerCard, parseReviewLimit } from '../reviewPass'
import { applyUndoEntry, makeUndoEntry } from '../reviewUndo'

/**
 * Nine in the morning of 10 May 2024, local time, moved by whole days; the month index 4 is May.
 */
const day = (offset: number) => addDays(new Date(2024, 4, 10, 9).getTime(), offset)

test('the board moves only against the last board of a day of study just before', async () => {
  const log = { cardId: 1, ease: 0, interval: 0, lastInterval: 0, easeFactor: 2.5 }
  // Reviews exist on days 0 and 2 only, so just the visits on days 1 and 3 have a day of study
  // before them.
  await db.revlogs.bulkAdd([0, 2].map((offset) => ({ ...log, reviewAt: day(offset) })))
  const visit = async (offset: number, ids: number[]) => {
    const { changes, showTip } = await updateHardWordBoard(ids, day(offset))
    return [[...changes.values()].map(({ dir }) => dir).join(' '), showTip]
  }
  expect(await visit(0, [3, 2, 1])).toEqual(['flat flat flat', true])
  await dismissHardWordTipToday(day(0))
  expect(await visit(0, [1, 2, 3])).toEqual(['flat flat flat', false])
  // Compared with 1, 2, 3 from the second visit of day 0: card 3 rises from 3 to 1, card 2 stays,
  // card 4 is new and card 1 falls from 1 to 4.
  expect(await visit(1, [3, 2, 4, 1])).toEqual(['up flat new down', false])
  // A second visit on day 1 replaces that day's board but is still compared with day 0.
  expect(await visit(1, [2, 1])).toEqual(['up down', false])
  // Day 2 had reviews but no visit, so there is no board to compare with. On day 4 it is the other
  // way round: a board from day 3, but no reviews.
  expect(await visit(3, [1, 2])).toEqual(['flat flat', false])
  expect(await visit(4, [2, 1])).toEqual(['flat flat', true])
})

test('the board of hard words tells what has changed', () => {
  expect(parseHardWordBoard('{"date":"2024-03-05","ranks":{"7":1},"x":1}')).toEqual({
    date: '2024-03-05',
    ranks: { 7: 1 },
  })
  for (const damaged of [null, '{', '[]', '{"date":5,"ranks":{}}', '{"date":"x"}']) {
    expect(parseHardWordBoard(damaged)).toBeNull()
  }
  const changes = new Map<number, HardWordRankChange>([
    [1, { dir: 'up', amount: 2 }],
    [2, { dir: 'up', amount: 1 }],
    [3, { dir: 'new' }],
    [4, { dir: 'flat' }],
  ])
  const all = { up: 2, down: 0, added: 1, status: 'changed' }
  // Card 5 has no entry in the map and is counted nowhere.
  expect(summarizeBoardChanges(changes, [1, 2, 3, 4, 5])).toEqual(all)
  expect(summarizeBoardChanges(changes, [4, 5]).status).toBe('unchanged')
})

test.each(['again', 'remember'] as const)('undoing "%s" restores the pass', (kind) => {
  const pass = { cards: [1, 2, 3].map((id) => makeCard({ id })), index: 1 }
  // "again" on card 2 turns 1, 2, 3 into 3, 2. The undo puts the prefix 1 and card 2 before the
  // remaining 3, which restores the order and index 1.
  const { cards, undo } = answerCard({ ...pass, undo: null }, kind, '2024-05-10')
  expect(applyUndoEntry(cards, undo!)).toEqual({ ...pass, restored: true })
})

test('a card that goes round again comes back to its place', () => {
  const queue = [1, 2, 3].map((id) => makeCard({ id }))
  const entry = { indexBefore: 2, cardId: 3, dateKey: '2024-03-05' }
  expect(makeUndoEntry(queue, 2, 'again', '2024-03-05')).toMatchObject({
    ...entry,
    prefix: queue.slice(0, 2),
  })
  expect(makeUndoEntry(queue, 2, 'remember', '2024-03-05')).toMatchObject({ ...entry, prefix: [] })
  // Index 3 is past the last of three cards, so there is nothing to take back.
  expect(makeUndoEntry(queue, 3, 'again', '2024-03-05')).toBeNull()
})

test('a limit that is no whole number means twenty', () => {
  expect([null, '', 'abc', '-1', '2.5', '0', '7'].map(parseReviewLimit)).toEqual([
    20, 20, 20, 20, 20, 0, 7,
  ])
})
