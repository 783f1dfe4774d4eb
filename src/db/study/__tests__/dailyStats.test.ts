/*
 * Checks the daily figures, retention periods, card counts and session records against an
 * in-memory IndexedDB. The settings table holds one JSON string per day, keyed `daily_` or
 * `session_` plus the date, so the tests seed earlier days as text and also read the saved text
 * back. Today's retention comes from the review log instead. Each test moves the shared `testDay`
 * on by one before it freezes the clock there, so the dates depend on the order of the tests.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { addDays, dateKey } from '../../../utils/time/days'
import {
  type Card,
  CardType,
  computeDayRetention,
  db,
  getCardDistribution,
  getDailySession,
  getDailyStats,
  getRetentionStats,
  getReviewRelearnCardIds,
  getSetting,
  type RevlogEntry,
  saveDailySession,
  saveDailyStats,
  saveRetentionStatsSnapshot,
  setSetting,
} from '../../database'

/**
 * In seconds, the unit of card intervals; `reviewAt` and `testDay` are in milliseconds.
 */
const day = 86_400
let testDay = Date.parse('2024-05-10T09:00')

beforeEach(async () => {
  await Promise.all([db.settings.clear(), db.cards.clear(), db.revlogs.clear()])
  // The periods are worked out once a day, so every test gets a day of its own.
  testDay = addDays(testDay, 1)
  // Only `Date` is replaced. The fake database needs real timers to finish its requests, so faking
  // those too would leave every awaited call hanging.
  vi.useFakeTimers({ toFake: ['Date'], now: testDay })
})

afterEach(() => vi.useRealTimers())

function snapshot(daysAgo: number, fields: object) {
  return setSetting(`daily_${dateKey(addDays(testDay, -daysAgo))}`, JSON.stringify(fields))
}

let logId = 0
/**
 * A `lastInterval` of a day makes the entry a review of a learned card; the cases of first
 * learning override it with 0 or 60.
 */
function log(cardId: number, reviewAt: number, interval: number, source?: 'article'): RevlogEntry {
  const entry = {
    id: ++logId,
    cardId,
    ease: 3,
    interval,
    lastInterval: day,
    easeFactor: 2.5,
    reviewAt,
  }
  return source ? { ...entry, source } : entry
}

test('the first review of a card decides whether it was remembered', () => {
  // Time decides, not position: card 1 counts by its entry at 20, whose 300 seconds mean
  // forgotten, not by the later one at 30. The article entry of card 2 is passed over, so its
  // entry at 40 counts as remembered. Card 3 is not a review card and drops out. One of two
  // remembered gives 0.5.
  const logs = [
    log(1, 30, day),
    log(1, 20, 300),
    log(2, 10, 0, 'article'),
    log(2, 40, day),
    log(3, 50, day),
    // Met for the first time and, after its first step, learned: neither remembered nor forgotten.
    { ...log(4, 60, 60), lastInterval: 0 },
    { ...log(4, 70, day), lastInterval: 60 },
  ]
  const cards = [
    makeCard({ id: 1, type: CardType.Relearn }),
    makeCard({ id: 2, type: CardType.Review }),
    makeCard({ id: 3 }),
    makeCard({ id: 4, type: CardType.Review }),
  ]
  expect(computeDayRetention(logs, cards)).toEqual({ reviews: 2, retention: 0.5 })
  // A set of ids takes the place of the check by card type, so card 3 counts here.
  expect(computeDayRetention(logs, new Set([3]))).toEqual({ reviews: 1, retention: 1 })
  expect(computeDayRetention([], cards)).toEqual({ reviews: 0, retention: 0 })
})

test('periods end yesterday and give every day the same weight', async () => {
  // Days 1 and 2 average (1 + 0.5) / 2 = 0.75, although weighting by reviews would give about
  // 0.55. Days without a retention or without reviews do not enter the average. Day 40 brings the
  // year to (1 + 0.5 + 0) / 3 = 0.5 and 111 reviews.
  await snapshot(1, { retention: 1, retentionReviews: 10 })
  await snapshot(2, { retention: 0.5, retentionReviews: 100 })
  await snapshot(3, { totalLearned: 4 })
  // Nothing was reviewed on this day.
  await snapshot(5, { retention: 0, retentionReviews: 0 })
  await snapshot(40, { retention: 0, retentionReviews: 1 })
  await snapshot(131, { retention: 1, retentionReviews: 1 })
  await setSetting(`daily_${dateKey(addDays(testDay, -4))}`, '{damaged')
  // This key shares the prefix of the daily records but names no date, so it must not be read as a
  // day.
  await setSetting('daily_card_cap', '12')
  await db.cards.add(makeCard({ id: 1, type: CardType.Review }))
  // Today is worked out from the log. The failed entry of yesterday changes nothing, because that
  // day already has its stored figures.
  await db.revlogs.bulkAdd([log(1, testDay - 1000, day), log(1, addDays(testDay, -1), 0)])

  expect(await getRetentionStats()).toEqual({
    today: { reviews: 1, retention: 1 },
    yesterday: { reviews: 10, retention: 1 },
    week: { reviews: 110, retention: 0.75 },
    month: { reviews: 110, retention: 0.75 },
    year: { reviews: 111, retention: 0.5 },
    // The gap of 90 days before it hides the oldest one.
    allTime: { reviews: 111, retention: 0.5 },
  })
})

const figures = { totalLearned: 7, newLearned: 3, studyTime: 120, newCardTime: 60 }

test('daily statistics list every day, today first', async () => {
  await db.cards.add(makeCard({ id: 1, type: CardType.Review }))
  await db.revlogs.add(log(1, testDay - 1000, 300))
  await saveRetentionStatsSnapshot(figures)
  await snapshot(1, { totalLearned: 5 })
  await setSetting(`daily_${dateKey(addDays(testDay, -2))}`, 'damaged')

  // The fourth day has no record at all and still gets its row.
  const [today, yesterday, damaged, ...others] = await getDailyStats(4)
  expect(today).toEqual({
    date: dateKey(testDay),
    totalLearned: 7,
    newLearned: 3,
    studyTime: 120,
    retention: 0,
    retentionReviews: 1,
  })
  const nothing = { totalLearned: 0, newLearned: 0, studyTime: 0 }
  // A day stored without a retention gets none in the list, rather than a 0 that would read as all
  // forgotten.
  expect(yesterday).toEqual({ ...nothing, date: dateKey(addDays(testDay, -1)), totalLearned: 5 })
  expect(damaged).toEqual({ ...nothing, date: dateKey(addDays(testDay, -2)) })
  expect(others).toHaveLength(1)

  // A second save on the same day overwrites the first, and the retention is taken from the log
  // again.
  await saveRetentionStatsSnapshot({ ...figures, totalLearned: 8 })
  expect(JSON.parse((await getSetting(`daily_${dateKey(testDay)}`))!)).toEqual({
    totalLearned: 8,
    newLearned: 3,
    studyTime: 120,
    newCardTime: 60,
    retention: 0,
    retentionReviews: 1,
  })
})

test("figures of one's own replace the day's, with a retention only when it is given", async () => {
  await saveRetentionStatsSnapshot(figures)
  // Times that are left out become 0; the 120 and 60 saved before are not kept.
  await saveDailyStats(2, 1)
  const stored = async () => JSON.parse((await getSetting(`daily_${dateKey(testDay)}`))!)
  const plain = { totalLearned: 2, newLearned: 1, studyTime: 0, newCardTime: 0 }
  expect(await stored()).toEqual(plain)
  await saveDailyStats(2, 1, 60, 30, 0.5, 4)
  const whole = { ...plain, studyTime: 60, newCardTime: 30, retention: 0.5, retentionReviews: 4 }
  expect(await stored()).toEqual(whole)
})

test('figures that are saved at midnight stay with the day that ends', async () => {
  // `testDay` is at 9:00, so nine hours and a millisecond before the next 9:00 is the last
  // millisecond of the day.
  vi.setSystemTime(addDays(testDay, 1) - 9 * 3_600_000 - 1)
  // Not awaited on purpose: the clock passes midnight while the save is under way, so the save has
  // to read the date before its first wait.
  const saving = saveRetentionStatsSnapshot(figures)
  vi.setSystemTime(Date.now() + 1)
  await saving
  expect(await getDailyStats(2)).toMatchObject([{ totalLearned: 0 }, { totalLearned: 7 }])
})

test('cards are counted by their state', async () => {
  // Maturity starts at exactly 21 days; one second less is still young. A `nextReviewAt` of -1
  // counts as suspended whatever the interval, and the unknown type 9 appears in the total alone.
  const mature = 21 * day
  const cards: Partial<Card>[] = [
    {},
    { type: CardType.Learn },
    { type: CardType.Relearn },
    { type: CardType.Review, interval: mature - 1 },
    { type: CardType.Review, interval: mature },
    { type: CardType.Review, interval: mature, nextReviewAt: -1 },
    { type: 9 as CardType },
  ]
  await db.cards.bulkAdd(cards.map((fields, i) => makeCard({ id: i + 1, ...fields })))
  expect(await getCardDistribution()).toEqual({
    newCount: 1,
    learningCount: 1,
    relearningCount: 1,
    youngCount: 1,
    matureCount: 1,
    suspendedCount: 1,
    total: 7,
  })
  // Suspension does not matter here: card 6 stays in the set.
  expect(await getReviewRelearnCardIds()).toEqual(new Set([3, 4, 5, 6]))
})

test('a session record keeps what a save leaves out, but not timers that have ended', async () => {
  expect(await getDailySession()).toBeNull()
  const sessionDate = '2024-05-11'
  await saveDailySession({ totalLearned: 4, studyTime: 30, timerDeadlines: { 7: 99 }, sessionDate })
  await saveDailySession({ newLearned: 3 })
  const session = {
    totalLearned: 4,
    newLearned: 3,
    studyTime: 30,
    newCardTime: 0,
    N_daily: 0,
    T_target: 0,
    timerDeadlines: { 7: 99 },
    sessionDate,
  }
  expect(await getDailySession()).toEqual(session)
  // The stored names differ from those of the interface: `totalLearned` is kept as
  // `sessionProgress`, `newLearned` as `N_new_today` and `studyTime` as `T_session`.
  const stored = { sessionProgress: 4, N_new_today: 3, T_session: 30, newCardTime: 0 }
  expect(JSON.parse((await getSetting(`session_${dateKey(testDay)}`))!)).toMatchObject(stored)
  // A given 0 or an empty timer map must overwrite the old value; only fields that are absent are
  // kept.
  await saveDailySession({ totalLearned: 0, newLearned: 0, timerDeadlines: {} })
  const reset = { ...session, totalLearned: 0, newLearned: 0, timerDeadlines: {} }
  expect(await getDailySession()).toEqual(reset)

  await setSetting(`session_${dateKey(testDay)}`, '{damaged')
  expect(await getDailySession()).toBeNull()
  // Reading the damaged record has also deleted it, and it was the only setting.
  expect(await db.settings.count()).toBe(0)
})
