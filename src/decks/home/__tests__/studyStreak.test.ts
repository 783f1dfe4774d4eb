/*
 * Tests the streak from two sides: table cases feed hand-made days straight into the calculation,
 * and one long test asks the cache while records in a fake IndexedDB change. The long test is a
 * sequence in which each step builds on the records and the clock left by the one before, so its
 * steps cannot be reordered.
 */
import 'fake-indexeddb/auto'
import { afterEach, expect, test, vi } from 'vitest'
import { purgeBook } from '../../../db/books/bookTrash'
import {
  type Book,
  db,
  deleteCards,
  ReviewDayCounter,
  SEC_PER_DAY,
  upsertReadingTime,
} from '../../../db/database'
import { addDays, dateKey } from '../../../utils/time/days'
import { computeStudyStreak, studyStreakCache } from '../studyStreak'

const NEW_YEAR = new Date(2025, 0, 1, 0, 30).getTime()
const MINUTE = 60_000
const getStudyStreak = () => studyStreakCache.getFresh(dateKey(Date.now()))

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/** The same five cards are reviewed on each of the days. */
function streakOf(daysAgo: number[], { now = NEW_YEAR, interval = SEC_PER_DAY + 1, minutes = 5 }) {
  const times = daysAgo.map((days) => addDays(now, -days))
  const days = new ReviewDayCounter()
  // By default each day just meets both goals: five different cards with intervals one second over
  // a day, and five minutes of reading.
  for (const reviewAt of times) {
    for (const cardId of [1, 2, 3, 4, 5]) days.add({ cardId, interval, reviewAt })
  }
  const reading = new Map(times.map((time) => [dateKey(time), minutes * MINUTE]))
  return computeStudyStreak(days.countLearned(), reading, now)
}

// A day without study today does not end a run yet: days 1 and 2 give a current run of 2, while
// days 4 to 6 make the longest 3.
test.each([
  ['a run across the new year', [0, 1, 2], {}, 3, 3],
  ['a run that today may still extend', [1, 2, 4, 5, 6], {}, 2, 3],
  ['a run that ended before yesterday', [2, 3], {}, 0, 2],
  ['intervals of exactly one day', [0], { interval: SEC_PER_DAY }, 0, 0],
  ['too little reading', [0], { minutes: 4.9 }, 0, 0],
])('%s', (_, daysAgo, options, current, longest) => {
  expect(streakOf(daysAgo, options)).toMatchObject({ current, longest })
})

test('a clock change does not break a streak', () => {
  vi.stubEnv('TZ', 'America/New_York')
  // The day before has only 23 hours in New York. Stepping back 24 hours from 0:30 would land on
  // 23:30 two dates earlier and skip a day.
  expect(streakOf([0, 1, 2], { now: new Date(2024, 2, 11, 0, 30).getTime() })).toMatchObject({
    current: 3,
    longest: 3,
    recent7: [false, false, false, false, true, true, true],
  })
})

test('the cached streak follows reading within one session row, midnight and the cards', async () => {
  // Only `Date` is faked; the timers stay real so that the database's asynchronous work can
  // finish.
  vi.useFakeTimers({ toFake: ['Date'], now: NEW_YEAR })
  const log = { ease: 3, interval: 3 * SEC_PER_DAY, lastInterval: 0, easeFactor: 2.5 }
  // Card 1 has two reviews, so six log rows count as five cards.
  await db.revlogs.bulkAdd(
    [1, 1, 2, 3, 4, 5].map((cardId) => ({ ...log, cardId, reviewAt: NEW_YEAR })),
  )
  await db.books.add({ id: 1 } as Book)
  // Each call adds three minutes to the same session, so the first stays below the goal and the
  // second passes it.
  const read = () =>
    upsertReadingTime(1, [
      { dateKey: '2025-01-01', hour: 0, deltaMs: 3 * MINUTE, isNewSession: false },
    ])
  await read()
  const unfinished = await getStudyStreak()
  expect(unfinished.todayProgress).toEqual({
    cardsLearned: 5,
    readingMinutes: 3,
    streakComplete: false,
  })
  // `toBe` demands the very same object: with nothing changed, the cache must not calculate again.
  expect(await getStudyStreak()).toBe(unfinished)
  await read()
  expect(await getStudyStreak()).toMatchObject({ current: 1, todayActive: true })
  // On the next day yesterday's run still counts, although today is not active yet.
  vi.setSystemTime(addDays(NEW_YEAR, 1))
  expect(await getStudyStreak()).toMatchObject({ current: 1, todayActive: false })

  // Neither forgetting a card today nor deleting cards or the book takes yesterday away.
  await db.revlogs.add({ ...log, interval: 300, cardId: 1, reviewAt: Date.now() })
  expect(await getStudyStreak()).toMatchObject({ current: 1 })
  await deleteCards([1, 2])
  await deleteCards([3])
  await purgeBook(1)
  expect(await db.readingSessions.count()).toBe(0)
  // The reviews of cards 4 and 5 are what is left.
  expect(await db.revlogs.count()).toBe(2)
  expect(await getStudyStreak()).toMatchObject({ current: 1, todayProgress: { cardsLearned: 0 } })

  // The book leaves no session behind that the streak has not seen before.
  await db.books.add({ id: 2 } as Book)
  await upsertReadingTime(2, [
    { dateKey: '2025-01-02', hour: 0, deltaMs: 3 * MINUTE, isNewSession: true },
  ])
  await purgeBook(2)
  // The streak is not asked between reading and purge, so the three minutes have to survive the
  // deletion by themselves.
  expect((await getStudyStreak()).todayProgress).toMatchObject({ readingMinutes: 3 })
})
