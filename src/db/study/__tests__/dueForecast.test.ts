/*
 * Checks which cards a coming day holds, which of them were postponed, and what was reviewed
 * today. All times derive from one fixed `now`, which is passed to the functions, so no clock is
 * faked. Decks 1 and 2 are parent and child, while deck 3 has a blank name.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { addDays, dateKey, startOfDay } from '../../../utils/time/days'
import {
  buildRedistributedByDay,
  CardType,
  db,
  fetchForecastDayCards,
  getTodayReview,
  setSetting,
} from '../../database'

const now = Date.parse('2024-05-10T09:00')
const inDays = (days: number) => addDays(startOfDay(now), days)
const due = (id: number, nextReviewAt: number, deckId = 1) =>
  makeCard({ id, deckId, type: CardType.Review, nextReviewAt })

beforeEach(async () => {
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.decks.bulkAdd([
    { id: 1, name: ' Emma ', description: '', createdAt: 0 },
    { id: 2, name: '2024-05-01', description: '', createdAt: 0, parentId: 1 },
    { id: 3, name: '  ', description: '', createdAt: 0 },
  ])
})

test('the forecast of a day names decks and postponed cards', async () => {
  await db.cards.bulkAdd([
    due(1, inDays(2) + 5, 3),
    due(2, inDays(2)),
    due(3, inDays(2) + 5, 9),
    due(4, inDays(3)),
    makeCard({ id: 5 }),
  ])
  // Postponed cards are recognised by id alone: card 2 is marked, card 4 is due a day later and
  // card 77 does not exist.
  await setSetting('overdue_redistributed', '{"1":[2],"6":[4,77]}')
  const forecast = await fetchForecastDayCards(dateKey(inDays(2)), now)
  // Card 2 is due at midnight and comes first; the other two share a time and follow by id. Names
  // are trimmed, and both the blank name and the missing deck 9 get the placeholder.
  expect(
    forecast.map(({ card, deckName, redistributed }) => [card.id, deckName, redistributed]),
  ).toEqual([
    [2, 'Emma', true],
    [1, '未命名牌组', false],
    [3, '未命名牌组', false],
  ])

  // Damaged marks must not cost the forecast its cards.
  await setSetting('overdue_redistributed', '{damaged')
  expect(await fetchForecastDayCards(dateKey(inDays(2)), now)).toHaveLength(3)
  expect(await fetchForecastDayCards(dateKey(inDays(8)), now)).toEqual([])
})

test('postponed cards are placed by the day on which they are due now', () => {
  // The keys 2 and 7 of the stored text play no part: card 2 is listed under both but lands on day
  // 4, where it is due. Today and day 31 fall outside, day 30 is still in.
  const cards = [due(1, inDays(0)), due(2, inDays(4) + 9), due(3, inDays(30)), due(4, inDays(31))]
  expect(buildRedistributedByDay(cards, '{"2":[1,2],"7":[2,3,4]}', now)).toEqual(
    new Map([
      [4, new Set([2])],
      [30, new Set([3])],
    ]),
  )
})

test("today's reviews list each card of the scope once", async () => {
  await db.cards.bulkAdd([due(1, 0, 2), due(2, 0, 1), due(3, 0, 3)])
  const rate = (cardId: number, ease: number, reviewAt: number) => ({
    cardId,
    ease,
    reviewAt,
    interval: 0,
    lastInterval: 0,
    easeFactor: 2.5,
  })
  const morning = inDays(0)
  // The day includes its first millisecond but not the next midnight, so both ratings with ease 5
  // are left out. Card 1 is logged out of order, yet its first rating is at `morning` and its last
  // ease is 3. Card 99 has no card.
  await db.revlogs.bulkAdd([
    rate(2, 3, morning + 20),
    rate(1, 3, morning + 30),
    rate(1, 0, morning),
    rate(3, 3, morning),
    rate(99, 3, morning),
    rate(2, 5, morning - 1),
    rate(2, 5, inDays(1)),
  ])
  const first = { count: 2, firstAt: morning, lastAt: morning + 30, lastEase: 3 }
  const second = { count: 1, firstAt: morning + 20, lastAt: morning + 20, lastEase: 3 }
  // Deck 1 brings in its child deck 2, and the cards are ordered by their first rating of the day.
  expect(await getTodayReview([1], now)).toMatchObject([
    { card: { id: 1 }, ...first },
    { card: { id: 2 }, ...second },
  ])
  expect(await getTodayReview(2, now)).toMatchObject([{ card: { id: 1 } }])
  expect(await getTodayReview(1, now)).toHaveLength(2)
})
