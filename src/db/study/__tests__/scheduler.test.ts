/*
 * Checks how a rating moves a card between learning, review and relearning, and how intervals are
 * worded. `scheduleReview` gets the card, the ease and the time and returns the card's changes
 * with a log entry, so no database is needed. Each case names only the fields that matter to it,
 * while the shared assertions cover what holds for every rating.
 */
import { expect, test } from 'vitest'
import { type Card, CardQueue, CardType } from '../../records'
import { formatInterval, previewIntervals, scheduleReview } from '../scheduler'

/**
 * Intervals are in seconds and stability in days, but timestamps are in milliseconds, hence the
 * factors of 1000.
 */
const day = 86_400
// No clock changes within the intervals that follow, wherever the tests run.
const now = new Date('2024-06-05T20:00').getTime()

function card(changes: Partial<Card>): Card {
  const fields = {
    type: CardType.New,
    queue: CardQueue.New,
    interval: 0,
    repetitions: 0,
    lapses: 0,
  }
  const state = { stability: 0, difficulty: 5, learnStep: 0, lastReviewAt: 0, nextReviewAt: 0 }
  return { id: 7, easeFactor: 2.3, originalInterval: 4, ...fields, ...state, ...changes } as Card
}

/**
 * The fields agree with each other: last reviewed ten days ago, with an interval and a stability
 * of ten days, and due right now.
 */
const reviewed = card({
  type: CardType.Review,
  queue: CardQueue.Review,
  interval: 10 * day,
  repetitions: 5,
  stability: 10,
  learnStep: 1,
  lastReviewAt: now - 10 * day * 1000,
  nextReviewAt: now,
})
const learning = card({
  type: CardType.Learn,
  queue: CardQueue.Learn,
  interval: 600,
  repetitions: 1,
  stability: 2,
  learnStep: 1,
  lastReviewAt: now - 600_000,
  nextReviewAt: now,
})
const relearning = { ...learning, type: CardType.Relearn, learnStep: 0, lapses: 1 }

const Learn = { type: CardType.Learn, queue: CardQueue.Learn }
const Review = { type: CardType.Review, queue: CardQueue.Review }
/**
 * Relearning has its own type but shares the queue of learning.
 */
const Relearn = { type: CardType.Relearn, queue: CardQueue.Learn }

// The eases are 0, 2, 3 and 5 for again, hard, good and easy. A new card rated good waits 600
// seconds at step 1, and good from there makes it a review. A review with no stability has no
// memory to fall back on: forgotten, it starts over as learning with 60 seconds instead of
// relearning with 300.
test.each([
  ['a new card, again', card({}), 0, { ...Learn, learnStep: 0, interval: 60 }],
  ['a new card, hard', card({}), 2, { ...Learn, learnStep: 0, interval: 360 }],
  ['a new card, good', card({}), 3, { ...Learn, learnStep: 1, interval: 600 }],
  ['a new card, easy', card({}), 5, Review],
  ['an unknown ease counts as good', card({}), 4, { ...Learn, learnStep: 1, interval: 600 }],
  ['the last learning step, good', learning, 3, Review],
  ['a review, again', reviewed, 0, { ...Relearn, interval: 300, lapses: 1 }],
  ['a relearning card, good', relearning, 3, Review],
  ['a review without a memory state', { ...reviewed, stability: 0 }, 0, { ...Learn, interval: 60 }],
  ['a review of a minute', { ...reviewed, interval: 60, stability: 60 / day }, 3, Review],
  ['a review rated while the clock was ahead', { ...reviewed, lastReviewAt: now + 3e8 }, 3, Review],
])('%s', (_, subject, ease, expected) => {
  const { cardUpdates, revlogEntry } = scheduleReview(subject, ease, now)
  expect(cardUpdates).toMatchObject(expected)
  // The old ease factor and original interval pass through unchanged.
  expect(cardUpdates).toMatchObject({ easeFactor: 2.3, originalInterval: 4, lastReviewAt: now })
  expect(cardUpdates.nextReviewAt).toBe(now + cardUpdates.interval * 1000)
  // Even the review that stood at one minute must get at least a full day.
  if (cardUpdates.type === CardType.Review) expect(cardUpdates.interval).toBeGreaterThanOrEqual(day)
  // The log keeps the ease as given, so an unknown 4 stays 4 though it was scheduled as good.
  // `lastInterval` is the interval before the rating.
  expect(revlogEntry).toEqual({
    cardId: 7,
    ease,
    interval: cardUpdates.interval,
    lastInterval: subject.interval,
    easeFactor: 2.3,
    reviewAt: now,
  })
})

test('the preview tells what each rating gives', () => {
  const preview = previewIntervals(reviewed, now)
  expect(preview).toEqual({
    again: 300,
    hard: scheduleReview(reviewed, 2, now).cardUpdates.interval,
    good: scheduleReview(reviewed, 3, now).cardUpdates.interval,
    easy: scheduleReview(reviewed, 5, now).cardUpdates.interval,
  })
  // Strictly ascending, so the rating buttons never offer the same interval twice for this card.
  expect(preview.hard).toBeLessThan(preview.good)
  expect(preview.good).toBeLessThan(preview.easy)
})

// The unit is chosen before rounding: 3599 seconds read 60m, not 1h, and a second short of a day
// reads 24h. Months count 30 days, so 364 days give 364 / 30 = 12.1; years begin at 365 days.
test.each([
  [-1, '挂起'],
  [0, '新卡'],
  [1, '1m'],
  [90, '2m'],
  [3599, '60m'],
  [5400, '2h'],
  [day - 1, '24h'],
  [day, '1d'],
  [29.5 * day, '30d'],
  [30 * day, '1.0mo'],
  [364 * day, '12.1mo'],
  [365 * day, '1.0y'],
])('%i seconds read %s', (seconds, label) => {
  expect(formatInterval(seconds)).toBe(label)
})
