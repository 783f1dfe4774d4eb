/*
 * Tests the filler cards that bridge the wait for a last one-minute step: when they are active,
 * how many are taken, and where they come from. The first tests call the pure rules with queues
 * made by `firstStep` and `review`. The last one drives a filler supply on an in-memory IndexedDB
 * through `update`, `getView`, `consume` and `reset`. The IndexedDB import stands first so that
 * its globals exist before the database module loads.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { waitFor } from '../../../tests/fixtures/waitFor'
import { type Card, CardType, db } from '../../db/database'
import { addDays, startOfDay } from '../../utils/time/days'
import { createFillerSupply, type FillerInputs } from '../fillerSupply'
import { fillerBatchSize, isFillerActive, pickFillerBatch, pushRecentId } from '../tailFiller'

// The clock stands still, so that neither a step nor the day can end during the test.
const now = new Date('2024-05-10T12:00').getTime()
// Fake timers are not switched on, so only the date is fixed; real timers still run.
vi.setSystemTime(now)
const firstStep = (fields: Partial<Card> = {}) =>
  makeCard({
    id: 1,
    type: CardType.Learn,
    interval: 60,
    nextReviewAt: now + 40_000,
    ...fields,
  })
/**
 * Adding the id in milliseconds gives cards of one day distinct due times, in the order of their
 * ids.
 */
const review = (id: number, dueInDays: number, fields: Partial<Card> = {}) =>
  makeCard({
    id,
    type: CardType.Review,
    nextReviewAt: addDays(startOfDay(now), dueInDays) + id,
    ...fields,
  })

// Fillers need a first step as the next thing to come. A due review, a new card or an earlier step
// rules them out, while a review due tomorrow does not.
test.each<[string, Card[], boolean, boolean]>([
  ['only a first step is left', [firstStep()], false, true],
  ['a new card could be had', [firstStep()], true, false],
  ['a review is due too', [firstStep(), review(2, 0)], false, false],
  ['the ten-minute step is waited for', [firstStep({ learnStep: 1 })], false, false],
  ['the one-minute step ends later', [firstStep(), review(2, 1)], false, true],
  [
    'another card comes before it',
    [firstStep(), firstStep({ nextReviewAt: now + 9, interval: 600 })],
    false,
    false,
  ],
  ['nothing is left', [], false, false],
])('filler cards when %s', (_, queue, hasNewCardSupply, expected) => {
  expect(isFillerActive(true, true, queue, hasNewCardSupply, now)).toBe(expected)
  expect(isFillerActive(false, true, queue, hasNewCardSupply, now)).toBe(false)
})

// The wait divided by the time per card, kept between 1 and 8: 300 s at 10 s would be 30 and
// becomes 8. No wait, or one that is not a number, gives 0. An average of 0 still yields a usable
// size.
test.each([
  [40, 10, 4],
  [300, 10, 8],
  [1, 10, 1],
  [0, 10, 0],
  [Number.NaN, 10, 0],
  [40, 0, 4],
])('%f s of waiting with %f s a card take %i cards', (remainingSecs, avgCardSecs, expected) => {
  expect(fillerBatchSize({ remainingSecs, avgCardSecs })).toBe(expected)
})

test('a batch comes from one source and leaves out what was seen', () => {
  const [a, b, c] = [review(1, 1), review(2, 1), review(3, 1)]
  // Card a is in both sources and b twice in one, to show that seen cards and duplicates are left
  // out.
  const candidates = { future: [a], mature: [a, b, b, c] }
  const pick = (seen: number[], batchSize?: number) =>
    pickFillerBatch({ candidates, excludeIds: new Set(seen), batchSize })
  expect(pick([])).toEqual({ source: 'future', cards: [a] })
  // The mature cards are used only once the future ones have all been seen.
  expect(pick([1])).toEqual({ source: 'mature', cards: [b, c] })
  // Even a batch size of 0 yields one card.
  expect(pick([1], 0)).toEqual({ source: 'mature', cards: [b] })
  expect(pick([1, 2, 3])).toBeNull()
  // The list holds five ids, newest last: a known id moves to the end, a new one pushes out the
  // oldest.
  expect(pushRecentId([1, 2, 3, 4, 5], 2)).toEqual([1, 3, 4, 5, 2])
  expect(pushRecentId([1, 2, 3, 4, 5], 6)).toEqual([2, 3, 4, 5, 6])
})

const inputs: FillerInputs = {
  enabled: true,
  loaded: true,
  queue: [firstStep({ nextReviewAt: now + 60_000 })],
  sessionKey: '1#0',
  scopeRootIds: [1],
  tick: 0,
  hasNewCardSupply: false,
  mainCardId: 2,
  avgCardSecs: 30,
}

beforeEach(async () => {
  await Promise.all([db.decks.clear(), db.cards.clear()])
  await db.decks.add({ id: 1, name: 'Emma', description: '', createdAt: 0, source: 'book' })
})

test('the filler goes through both sources once and starts afresh after a reset', async () => {
  // Cards 2 to 5 are due tomorrow and form the first source; 6 and 7, due in 90 days, form the
  // second, where the higher stability comes first.
  await db.cards.bulkAdd([
    ...[2, 3, 4, 5].map((id) => review(id, 1)),
    review(6, 90, { stability: 10 }),
    review(7, 90, { stability: 20 }),
  ])
  const filler = createFillerSupply()
  const changed = vi.fn()
  filler.subscribe(changed)
  filler.update(inputs)
  const shown: number[] = []
  for (let count = 1; count <= 5; count++) {
    // Cards are loaded asynchronously, so each one is waited for before it is consumed.
    await waitFor(() => expect(filler.getView()).toMatchObject({ shownCount: count }))
    shown.push(filler.getView().card!.id)
    filler.consume()
  }
  await waitFor(() => expect(filler.getView()).toMatchObject({ card: null, exhausted: true }))
  // Card 2 has just been studied.
  expect(shown).toEqual([3, 4, 5, 7, 6])
  expect(changed).toHaveBeenCalled()

  filler.reset()
  expect(filler.getView()).toEqual({ card: null, shownCount: 0, exhausted: false })
  filler.update({ ...inputs, tick: 1 })
  // The reset also forgets that card 2 was studied, so it now comes first although `mainCardId`
  // has not changed.
  await waitFor(() => expect(filler.getView()).toMatchObject({ card: { id: 2 }, shownCount: 1 }))

  // The card on show stays when a due card arrives, and is the last one.
  filler.update({ ...inputs, tick: 2, queue: [review(9, 0)] })
  expect(filler.getView().card?.id).toBe(2)
  // With a due card in the queue, consuming brings no successor.
  filler.consume()
  expect(filler.getView().card).toBeNull()
})
