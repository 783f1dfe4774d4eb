/*
 * Pins down the rules of time on which study depends: where a day starts and ends, when a card is
 * due and how that is labelled, how due cards are sorted, and which ratings count as mastered.
 * Cards are reduced to the fields that these rules read, and times are written as local clock
 * times.
 */
import { afterEach, expect, test } from 'vitest'
import { addDays, dateKey } from '../../utils/time/days'
import {
  type Card,
  CardQueue,
  CardType,
  dayRange,
  formatDueTime,
  isCardDue,
  isDueSoon,
  isMasteredRevlog,
  sortDueCards,
} from '../database'

const zone = process.env.TZ
afterEach(() => {
  process.env.TZ = zone
})

/**
 * Text without an offset is read as local time, so the result depends on the zone set at the
 * moment of the call.
 */
const at = (text: string) => new Date(text).getTime()

test('days follow the calendar across a clock change', () => {
  process.env.TZ = 'Europe/Berlin'
  const { start, end } = dayRange('2024-03-31')
  // Berlin skips from 02:00 to 03:00 on this day, which leaves 23 hours.
  expect((end - start) / 3_600_000).toBe(23)
  expect(dateKey(start)).toBe('2024-03-31')
  expect(dateKey(start - 1)).toBe('2024-03-30')
  // From 08:00 to 08:00 is 23 hours here; adding a flat 24 would give 09:00.
  expect(addDays(at('2024-03-30T08:00'), 1)).toBe(at('2024-03-31T08:00'))

  const tomorrow = review(at('2024-04-01T00:00'))
  expect(isDueSoon(tomorrow, at('2024-03-31T12:00'))).toBe(true)
  // Midnight of April 1 is 35 hours after this noon, but 12 hours after the one above.
  expect(isDueSoon(tomorrow, at('2024-03-30T12:00'))).toBe(false)
})

function card(type: CardType, queue: CardQueue, nextReviewAt: number, learnStep = 0): Card {
  return { type, queue, nextReviewAt, learnStep } as Card
}

function review(nextReviewAt: number): Card {
  return card(CardType.Review, CardQueue.Review, nextReviewAt)
}

/**
 * One minute past midnight, so a review at 23:59 is still almost a day ahead and yet due, while a
 * learning card waits for its exact time.
 */
const now = at('2024-03-05T00:01')

test.each([
  ['a suspended new card', card(CardType.New, CardQueue.New, -1), false, '挂起'],
  ['a new card', card(CardType.New, CardQueue.New, 0), true, '新卡'],
  ['a learning card at its minute', card(CardType.Learn, CardQueue.Learn, now), true, '已到期'],
  [
    'a learning card before it',
    card(CardType.Relearn, CardQueue.Learn, now + 1),
    false,
    '2024-03-05',
  ],
  ['a review late today', review(at('2024-03-05T23:59')), true, '已到期'],
  ['a review tomorrow', review(at('2024-03-06T00:00')), false, '2024-03-06'],
  [
    'a review in the wrong queue',
    card(CardType.Review, CardQueue.Learn, at('2024-03-01T12:00')),
    false,
    '2024-03-01',
  ],
])('%s', (_, subject, due, label) => {
  expect(isCardDue(subject, now)).toBe(due)
  expect(formatDueTime(subject, now)).toBe(label)
})

test('due cards come as learning, returned new, new, review', () => {
  // The review has the earliest time but one of the new cards' zeros, and still goes last: the
  // kind of card outranks its time. Among learning cards the time decides, 3 before 9.
  const sorted = [
    review(1),
    card(CardType.New, CardQueue.New, 0),
    card(CardType.New, CardQueue.New, 0, -1),
    card(CardType.Relearn, CardQueue.Learn, 9),
    card(CardType.Learn, CardQueue.Learn, 3),
  ].sort(sortDueCards)
  expect(sorted.map(({ type, learnStep }) => [type, learnStep])).toEqual([
    [CardType.Learn, 0],
    [CardType.Relearn, 0],
    [CardType.New, -1],
    [CardType.New, 0],
    [CardType.Review, 0],
  ])
})

test.each([
  [5, 30, true],
  [3, 30, false],
  [3, 60, true],
  [2, 89, false],
  [2, 90, true],
  [0, 9999, false],
])('ease %i with %i days: mastered %s', (ease, days, expected) => {
  // Intervals are in seconds. The lower the ease, the longer the interval must be: 30 days do for
  // 5 but not for 3, and 2 needs the full 90.
  expect(isMasteredRevlog({ ease, interval: days * 86400 })).toBe(expected)
})
