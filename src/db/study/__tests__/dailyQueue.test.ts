/*
 * Checks how a study day is planned, with Dexie running on an in-memory IndexedDB. The tests store
 * decks, cards and settings, call `computeDailyMetrics` or `dailyInit`, and compare the result;
 * where planning also moves or converts cards, they read the rows back. Expected numbers rest on a
 * frozen clock and on the pace that holds without history: 20 reviews, 1800 seconds, 20 seconds
 * for a new card and 5 for a review. The IndexedDB import stands first because Dexie looks up the
 * global when it is loaded.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { addDays, dateKey, startOfDay } from '../../../utils/time/days'
import {
  type Card,
  CardType,
  computeDailyMetrics,
  type Deck,
  dailyInit,
  db,
  parseRedistributedIds,
  setNewCardDeckOrder,
  setSetting,
} from '../../database'

const zone = process.env.TZ

beforeEach(async () => {
  // The tests share one open database, so rows left by one would count in the next.
  await Promise.all(db.tables.map((table) => table.clear()))
  // Only `Date` is faked, since fake-indexeddb needs working timers to run its transactions. The
  // time has no offset, so it is 9:00 in the local zone.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2024-05-10T09:00') })
})

afterEach(() => {
  vi.useRealTimers()
  process.env.TZ = zone
})

/** Snapshots of yesterday, the day before and so on. */
function snapshots(...days: object[]) {
  return Promise.all(
    days.map((day, i) =>
      setSetting(`daily_${dateKey(addDays(Date.now(), -1 - i))}`, JSON.stringify(day)),
    ),
  )
}

function deck(id: number, fields: Partial<Deck> = {}): Deck {
  return { id, name: `deck ${id}`, description: '', createdAt: 0, ...fields }
}

function review(id: number, dueInDays: number, fields: Partial<Card> = {}): Card {
  // Due at 01:00 local time: 0 days is thus already due at 9:00, and the midnight given to a
  // postponed card differs from the time it had before.
  const nextReviewAt = addDays(startOfDay(Date.now()), dueInDays) + 3_600_000
  const lastReviewAt = addDays(nextReviewAt, -10)
  return makeCard({
    id,
    type: CardType.Review,
    nextReviewAt,
    lastReviewAt,
    stability: 10,
    ...fields,
  })
}

const range = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => from + i)

const idsOf = (cards: Card[]) => cards.map(({ id }) => id)

// In the load case the mean and the median are both 50, yet 70 is expected. The weighted case
// gives 3077 rather than the mean of 3000, so yesterday has about 54% of the weight. In the pace
// case, 300 / 10 gives 30 seconds for a new card, and (1000 - 300) / (110 - 10) gives 7 for a
// review.
test.each([
  ['no history', [], { L_comfort: 20, T_target: 1800, secondsPerNewCard: 20, secondsPerReview: 5 }],
  [
    'the usual load is that of the busier days',
    [10, 50, 30, 70, 90].map((totalLearned) => ({ totalLearned })),
    { L_comfort: 70 },
  ],
  ['a very long day', [{ studyTime: 9000 }], { T_target: 7200 }],
  ['yesterday weighs most', [{ studyTime: 4000 }, { studyTime: 2000 }], { T_target: 3077 }],
  [
    'the pace of new cards and reviews',
    [{ totalLearned: 110, newLearned: 10, studyTime: 1000, newCardTime: 300 }],
    { secondsPerNewCard: 30, secondsPerReview: 7 },
  ],
])('pace: %s', async (_, days, expected) => {
  // These three must not change any result: a setting that shares the `daily_` prefix, a snapshot
  // that can't be parsed, and today's, whose day isn't over.
  await setSetting('daily_card_cap', '12')
  await setSetting(`daily_${dateKey(addDays(Date.now(), -20))}`, '{broken')
  await setSetting(`daily_${dateKey(Date.now())}`, '{"totalLearned":500,"studyTime":7000}')
  await snapshots(...days)
  expect(await computeDailyMetrics()).toMatchObject(expected)
})

test('surplus overdue cards move to the next week, the best remembered ones furthest', async () => {
  await db.decks.bulkAdd([deck(1, { source: 'custom' }), deck(2)])
  await db.cards.bulkAdd([
    ...range(1, 5).map((id) => review(id, 0)),
    // The stability grows with the id.
    ...range(11, 50).map((id) => review(id, -3, { stability: id })),
    review(60, -3, { deckId: 2 }),
    review(61, 1),
    review(62, -3, { nextReviewAt: -1 }),
  ])
  // Only 61 may survive of these: 999 has no card, 1 is due today, and the rest are no ids.
  await setSetting('overdue_redistributed', '{"2":[61,999,null],"3":[1],"broken":7}')

  const plan = await dailyInit(1)
  // Of the 20 places, the 5 cards due today take theirs first; the 15 least stable overdue ones,
  // 11 to 25, fill the others. Card 62, with a negative due time, is left out.
  expect(idsOf(plan.reviewCards)).toEqual([...range(1, 5), ...range(11, 25)])
  expect(plan.redistributedCount).toBe(25)
  // The 20 reviews take 100 of the 1800 seconds, which leaves time for 85 new cards.
  expect(plan.N_daily).toBe((1800 - 20 * 5) / 20)

  const today = startOfDay(Date.now())
  const postponed = await db.cards.bulkGet(range(26, 50))
  // Whole numbers come out only if the cards are due at midnight and the days between have 24
  // hours.
  const offsets = postponed.map((card) => (card!.nextReviewAt - today) / 86_400_000)
  expect([...new Set(offsets)]).toEqual(range(1, 7))
  expect(offsets).toEqual(offsets.toSorted())

  // What was postponed earlier stays listed while it waits for a later day.
  const setting = (await db.settings.get('overdue_redistributed'))!.value
  expect(parseRedistributedIds(setting)).toEqual(new Set([61, ...range(26, 50)]))
  expect(JSON.parse(setting)).not.toHaveProperty('broken')

  // A second run on the same day moves nothing more, as the postponed cards are no longer due.
  const again = await dailyInit(1)
  expect(idsOf(again.reviewCards)).toEqual(idsOf(plan.reviewCards))
  expect(again.redistributedCount).toBe(0)
})

test('a wordbook gives its own cards, however many of other decks are overdue', async () => {
  await db.decks.bulkAdd([deck(1, { source: 'custom' }), deck(2)])
  await db.cards.bulkAdd([
    ...range(1, 100).map((id) => review(id, -9, { deckId: 2 })),
    review(200, 0),
    review(201, -20),
  ])
  expect(idsOf((await dailyInit(1)).reviewCards)).toEqual([200, 201])
  // The frozen clock lets `review` build the same times again, which shows that the other deck's
  // card wasn't moved.
  expect(await db.cards.get(1)).toMatchObject(review(1, -9, { deckId: 2 }))
})

test('all overdue cards come at once when the user wants it so', async () => {
  await db.decks.add(deck(1))
  await db.cards.bulkAdd(range(1, 400).map((id) => review(id, -2)))
  await setSetting('overdue_redistribution_enabled', 'false')
  const plan = await dailyInit([1])
  // 400 reviews need 2000 seconds, more than the 1800 there are, yet one new card remains.
  expect(plan).toMatchObject({ redistributedCount: 0, N_daily: 1 })
  expect(plan.reviewCards).toHaveLength(400)
})

test('a postponed card is due at a local midnight, also when the clocks change', async () => {
  process.env.TZ = 'Europe/Berlin'
  // Set after the zone, since the text is read as local time. Berlin skips an hour the next night,
  // so adding multiples of 24 hours to a midnight would give 01:00.
  vi.setSystemTime(new Date('2024-03-30T09:00'))
  await db.decks.add(deck(1))
  await db.cards.bulkAdd(range(1, 27).map((id) => review(id, -2, { stability: id })))
  await dailyInit(1)
  // 20 of the 27 cards stay, so the 7 most stable ones get one day each.
  const postponed = await db.cards.bulkGet(range(21, 27))
  expect(postponed.map((card) => new Date(card!.nextReviewAt).getHours())).toEqual(Array(7).fill(0))
  expect(postponed.map((card) => dateKey(card!.nextReviewAt))).toEqual(
    range(1, 7).map((days) => dateKey(addDays(Date.now(), days))),
  )
})

test('a learning card of an earlier day comes back as a review that keeps its memory', async () => {
  const now = Date.now()
  const learning = { type: CardType.Learn, stability: 2, learnStep: 1 }
  await db.decks.add(deck(1))
  await db.cards.bulkAdd([
    makeCard({ id: 1, ...learning, lastReviewAt: addDays(now, -1), nextReviewAt: now - 1 }),
    makeCard({ id: 2, ...learning, lastReviewAt: now - 1000, nextReviewAt: now + 600_000 }),
    makeCard({ id: 3, ...learning, lastReviewAt: addDays(now, -1), nextReviewAt: now, deckId: 9 }),
  ])
  const plan = await dailyInit(1)
  expect(plan.reviewCards).toMatchObject([
    { id: 1, type: CardType.Review, queue: 2, nextReviewAt: now, stability: 2, learnStep: 0 },
  ])
  expect(idsOf(plan.learningCards)).toEqual([2])
  // Card 3 is as old as card 1, but its deck isn't studied, so its row stays as it was.
  expect(await db.cards.get(3)).toMatchObject({ type: CardType.Learn, stability: 2 })
})

test('books feed new cards one after another, in the order of the user', async () => {
  const book = { source: 'book' } as const
  await db.decks.bulkAdd([
    deck(1, book),
    deck(2, { ...book, parentId: 1 }),
    deck(3, book),
    deck(4, book),
    deck(5, { source: 'custom' }),
  ])
  await db.cards.bulkAdd([
    ...range(1, 60).map((id) => makeCard({ id, deckId: 2 })),
    ...range(61, 70).map((id) => makeCard({ id, deckId: 3, createdAt: id - 100 })),
    makeCard({ id: 80, deckId: 5 }),
  ])
  const plan = await dailyInit([1, 3, 4])
  // Book 3 leads because its cards have the earliest `createdAt`; book 4 has none and comes last.
  // The count is that of all three books, 10 + 60, with the cards of child deck 2 counted for book
  // 1.
  expect(plan).toMatchObject({ orderedBookIds: [3, 1, 4], newCardBookId: 3, newCardCount: 70 })
  expect(idsOf(plan.newCards)).toEqual(range(61, 70))
  expect(plan.scopeByBook.get(1)).toEqual([1, 2])

  await setNewCardDeckOrder([4, 99, 1])
  const chosen = await dailyInit([1, 3, 4])
  // The unknown 99 is dropped and the unlisted 3 goes to the end. Book 4 is first but has no new
  // cards, so book 1 feeds them, with 50 of its 60.
  expect(chosen).toMatchObject({ orderedBookIds: [4, 1, 3], newCardBookId: 1 })
  expect(idsOf(chosen.newCards)).toEqual(range(1, 50))

  const wordbook = await dailyInit(5)
  // Outside the books there is no position or count, though the deck's new card is still given.
  expect(wordbook).toMatchObject({ newCardBookId: 5, newCardIndex: null, newCardCount: 0 })
  expect(idsOf(wordbook.newCards)).toEqual([80])
})
