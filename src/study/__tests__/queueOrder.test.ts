/*
 * Tests the pure functions that order a study session: mixing reviews with new cards, placing
 * learning steps, applying and undoing a rating, and choosing the card to show. Cards are written
 * as short names such as "R1 N1 L2", which `cards` turns into a queue and `names` turns back into
 * text, so each expected order can be read as a string. All times are counted from one fixed
 * `now`.
 */
import { describe, expect, test } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { type Card, CardType } from '../../db/records'
import {
  applyRatingToQueue,
  buildStudyQueue,
  chooseCurrentCard,
  insertNewCard,
  interleaveEvenly,
  pickDisplayCard,
  revertRatingInQueue,
} from '../queueOrder'

const now = Date.parse('2024-05-10T09:00')
/**
 * Gives a point in time, not a length: `minutes(10)` is ten minutes after `now`.
 */
const minutes = (count: number) => now + count * 60_000

/** "R1" is a due review, "N2" a new card, "L3" a learning card of ten minutes that has just begun. */
function card(name: string, fields: Partial<Card> = {}): Card {
  // The letter's character code keeps the kinds apart: "R1" gets 82001 and "N1" 78001. The same
  // name gives the same id each time.
  const id = Number(name.slice(1)) + name.charCodeAt(0) * 1000
  if (name.startsWith('N')) return makeCard({ id, front: name, ...fields })
  const learning = { type: CardType.Learn, interval: 600, nextReviewAt: minutes(10) }
  const state = name.startsWith('L') ? learning : { type: CardType.Review, nextReviewAt: now }
  return makeCard({ id, front: name, ...state, ...fields })
}

/**
 * Splitting an empty string yields one empty name; the filter drops it, so '' stands for an empty
 * queue.
 */
const cards = (names: string) =>
  names
    .split(' ')
    .filter(Boolean)
    .map((name) => card(name))
const names = (queue: Card[]) => queue.map(({ front }) => front).join(' ')

// Each new card sits within its share of the reviews. With six reviews and two new cards a share
// is three: N1 follows the first review and N2 comes three reviews later. When new cards outnumber
// the reviews, the surplus goes to the end.
test.each([
  ['R1 R2 R3 R4', 'N1 N2', 'R1 N1 R2 R3 N2 R4'],
  ['R1 R2 R3 R4 R5 R6', 'N1 N2', 'R1 N1 R2 R3 R4 N2 R5 R6'],
  ['R1 R2', 'N1 N2 N3 N4', 'R1 N1 R2 N2 N3 N4'],
  ['R1 R2 R3', 'N1 N2 N3', 'R1 N1 R2 N2 R3 N3'],
  ['', 'N1 N2', 'N1 N2'],
  ['R1', '', 'R1'],
])('%s and %s mix evenly', (reviews, fresh, expected) => {
  expect(names(interleaveEvenly(cards(reviews), cards(fresh)))).toBe(expected)
})

test('short learning steps open the queue, long ones close it', () => {
  // L1 is due at the same moment as L2, so it is its interval of two hours that sends it to the
  // end. The short steps are sorted by due time: L3 after five minutes, then L2 after ten.
  const learning = [
    card('L1', { interval: 7200, type: CardType.Relearn }),
    card('L2'),
    card('L3', { nextReviewAt: minutes(5) }),
  ]
  expect(names(buildStudyQueue(cards('R1 R2'), learning, cards('N1')))).toBe('L3 L2 R1 N1 R2 L1')
})

// With no new card in the queue, N9 follows the first review, behind the opening step. With N1
// already there, it goes two reviews behind N1.
test.each([
  ['L1 R1 R2 R3 R4 L2', 'L1 R1 N9 R2 R3 R4 L2'],
  ['R1 N1 R2 R3', 'R1 N1 R2 R3 N9'],
  ['L1', 'L1 N9'],
  ['', 'N9'],
])('a new card joins "%s"', (queue, expected) => {
  expect(names(insertNewCard(cards(queue), card('N9')))).toBe(expected)
})

describe('a rating', () => {
  // `rate` always rates N1, the card in the middle, so a card that is requeued visibly changes its
  // place.
  const queue = cards('R1 N1 R2')
  const rate = (interval: number, sessionDate = '2024-05-10') =>
    applyRatingToQueue({
      queue,
      card: queue[1]!,
      updatedCard: { ...queue[1]!, type: CardType.Learn, interval },
      now,
      todayKey: '2024-05-10',
      sessionDate,
    })

  // Intervals are in seconds. After 600 the card returns to the end with a timer at `now` plus ten
  // minutes; after 3600 it returns without a timer; after a full day it leaves the queue and
  // counts as progress. All three use up one new card of the day.
  test.each([
    [600, 'R1 R2 N1', minutes(10), 0],
    [3600, 'R1 R2 N1', undefined, 0],
    [86_400, 'R1 R2', undefined, 1],
  ])('of %i s', (interval, expected, deadline, progress) => {
    const change = rate(interval)
    expect(names(change.nextQueue)).toBe(expected)
    expect(change.timer?.deadline).toBe(deadline)
    expect(change).toMatchObject({ sessionProgressDelta: progress, newTodayDelta: 1 })
    expect(change.crossedMidnight).toBe(false)
  })

  test('of a new card notices that the counters are of yesterday', () => {
    expect(rate(600, '2024-05-09').crossedMidnight).toBe(true)
  })

  // Place 7 lies beyond the end of the queue, so the card is put last. A deadline that has already
  // passed brings no timer back.
  test.each([
    [1, minutes(1), 'R1 N1 R2', { deadline: minutes(1) }],
    [7, minutes(-1), 'R1 R2 N1', null],
  ])('taken back at place %i', (queueIndex, timerDeadline, expected, timer) => {
    const change = revertRatingInQueue({
      queue: rate(600).nextQueue,
      prevCard: queue[1]!,
      queueIndex,
      timerDeadline,
      now,
      sessionProgressDelta: 0,
      newTodayDelta: 1,
    })
    expect(names(change.nextQueue)).toBe(expected)
    // The queue must hold the very object from before the rating, not the rated copy.
    expect(change.nextQueue).toContain(queue[1])
    if (timer) expect(change.timer).toMatchObject(timer)
    else expect(change.timer).toBeNull()
    // Undoing returns the rating's own deltas with the sign turned, here 0 and 1.
    expect([change.sessionProgressDelta, change.newTodayDelta]).toEqual([0, -1])
  })
})

describe('the current card', () => {
  const dueStep = card('L1', { nextReviewAt: now })
  // The steps at 15 and 25 minutes lie on either side of the limit for showing a step ahead of
  // time.
  const soon = card('L2', { nextReviewAt: minutes(15) })
  const later = card('L3', { nextReviewAt: minutes(25) })
  const tomorrow = card('R9', { nextReviewAt: minutes(24 * 60) })
  const [first, second] = cards('R1 N1') as [Card, Card]
  const choose = (queue: Card[], state: Partial<Parameters<typeof chooseCurrentCard>[0]> = {}) =>
    chooseCurrentCard({
      queue,
      forcedCardId: null,
      lastShownCard: null,
      justRated: false,
      now,
      ...state,
    })

  // `toBe` compares identity, so the choice must be the object in the queue. In the row "rated
  // elsewhere" the shown copy has the same id but another `lastReviewAt`, and therefore loses its
  // hold on the screen.
  test.each([
    ['a due step comes before everything', [first, dueStep], {}, dueStep],
    ['then the queue decides', [soon, tomorrow, second, first], {}, second],
    ['a step is taken ahead of time', [later, soon, tomorrow], {}, soon],
    ['but not long before', [later, tomorrow], {}, null],
    ['the card on screen stays', [first, second, dueStep], { lastShownCard: second }, second],
    ['until rated', [first, second], { lastShownCard: second, justRated: true }, first],
    ['or gone', [first], { lastShownCard: second }, first],
    ['or rated elsewhere', [soon, first], { lastShownCard: { ...soon, lastReviewAt: 1 } }, first],
    [
      'an undone card comes first',
      [first, second],
      { forcedCardId: second.id, lastShownCard: first, justRated: true },
      second,
    ],
    ['an empty queue has none', [], { lastShownCard: first }, null],
  ])('%s', (_, queue, state, expected) => {
    expect(choose(queue, state)).toBe(expected)
  })
})

// Candidates are dropped one by one, which shows the whole order of preference: due, filler,
// lookahead, none.
test('a filler card is shown before a step ahead of its time', () => {
  const [dueCard, fillerCard, lookaheadCard] = cards('R1 R2 L1')
  expect(pickDisplayCard({ dueCard, fillerCard, lookaheadCard }).kind).toBe('due')
  expect(pickDisplayCard({ fillerCard, lookaheadCard }).kind).toBe('filler')
  expect(pickDisplayCard({ lookaheadCard })).toEqual({ card: lookaheadCard, kind: 'lookahead' })
  expect(pickDisplayCard({})).toEqual({ card: null, kind: 'none' })
})
