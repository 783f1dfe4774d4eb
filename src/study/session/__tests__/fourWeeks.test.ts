/*
 * Simulates four weeks of study in three time zones against an in-memory IndexedDB, to show that
 * schedules follow the learner's local calendar. A fake clock moves from visit to visit while real
 * engine sessions rate cards with a fixed pattern of answers. Some days end unfinished or run past
 * midnight; on the others a second evening visit must find nothing left. Afterwards each card's
 * logged intervals are compared with a replay through the bare ts-fsrs scheduler, and due dates
 * with calendar arithmetic.
 */
import 'fake-indexeddb/auto'
import { createEmptyCard, fsrs, Rating, State } from 'ts-fsrs'
import { afterEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import {
  db,
  getAllDeckStats,
  getDailyStats,
  getDecks,
  getNewCardAllowance,
  type RevlogEntry,
  SEC_PER_DAY,
  setSetting,
} from '../../../db/database'
import { activeTotals } from '../../../decks/home/homeDeck'
import { addDays, dateKey } from '../../../utils/time/days'
import { current, openStudy, pass, rate, settled } from './studySteps'

const BOOK = 1
const DAYS = 28
const MINUTE = 60_000
const RATINGS = { 0: Rating.Again, 2: Rating.Hard, 3: Rating.Good, 5: Rating.Easy } as const
type Ease = keyof typeof RATINGS

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/** Answers as somebody might who forgets about one card in six. */
function answer(cardId: number, review: number): Ease {
  // Both 5 and 7 share no factor with 12, so twelve reviews of one card use every entry once. Card
  // 1 starts at index 5 (Hard), then 12 % 12 = 0 (Good).
  return ([3, 3, 0, 3, 5, 2, 3, 3, 0, 3, 3, 3] as const)[(cardId * 5 + review * 7) % 12]!
}

/** What the scheduler's library gives for these reviews to somebody who studies at noon in Greenwich. */
function intervalsInGreenwich(logs: readonly RevlogEntry[]): number[] {
  const scheduler = fsrs({ enable_fuzz: false, relearning_steps: ['5m'] })
  let card = createEmptyCard()
  return logs.map(({ reviewAt, ease }) => {
    // Reviews of one local day all share this instant, so an earlier `last_review` can only mean
    // an earlier day.
    const noon = new Date(`${dateKey(reviewAt)}T12:00Z`)
    const isLeftOver = card.last_review && card.last_review < noon && card.state !== State.New
    // A learning step that was not done on its day is a review of the next one.
    if (isLeftOver) card = { ...card, state: State.Review, learning_steps: 0 }
    card = scheduler.repeat(card, noon)[RATINGS[ease as Ease]].card
    return (card.due.getTime() - noon.getTime()) / 1000
  })
}

/** Every day has a visit before the date changes in Greenwich, and one after it. */
test.each([
  ['Asia/Shanghai', '2024-03-01', '07:55', '08:05'],
  ['America/New_York', '2024-02-26', '18:55', '20:05'],
  ['Asia/Kolkata', '2024-03-01', '05:25', '05:35'],
])(
  'four weeks of study in %s',
  async (zone, firstDay, beforeGreenwich, afterGreenwich) => {
    // Set before any date is built, because `T05:00` without an offset is read in the local zone.
    vi.stubEnv('TZ', zone)
    // `setImmediate` stays real, since `settled` awaits it to let database work finish.
    vi.useFakeTimers({
      toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
      now: new Date(`${firstDay}T05:00`),
    })
    await Promise.all(db.tables.map((table) => table.clear()))
    await db.decks.add({ id: BOOK, name: 'Emma', description: '', source: 'book', createdAt: 0 })
    await db.cards.bulkAdd(Array.from({ length: 200 }, (_, i) => makeCard({ id: i + 1 })))
    await setSetting('daily_card_cap', '0')
    const slowStart = { totalLearned: 100, newLearned: 100, studyTime: 60_000, newCardTime: 60_000 }
    await setSetting(`daily_${dateKey(addDays(Date.now(), -1))}`, JSON.stringify(slowStart))

    // Kept across all visits, so that a card's answers continue the pattern instead of restarting
    // each day.
    const reviews = new Map<number, number>()
    const midnight = new Date(`${firstDay}T00:00`).getTime()
    const at = (day: number, clock: string) => {
      const time = new Date(`${dateKey(addDays(midnight, day))}T${clock}`).getTime()
      // Never moves the clock back, which the engine would take as a reason to plan the day again.
      vi.setSystemTime(Math.max(time, Date.now()))
    }
    /** Studies until nothing is left, or so many ratings were given. */
    const visit = async (most = 1000) => {
      const { engine, leave } = await openStudy(String(BOOK))
      let given = 0
      for (; given < most && current(engine) !== null; given++) {
        const id = current(engine)!
        const count = reviews.get(id) ?? 0
        reviews.set(id, count + 1)
        await rate(engine, answer(id, count))
      }
      return { engine, given, leave }
    }

    const visitShortly = async (most?: number) => {
      const { leave } = await visit(most)
      leave()
      // Leaving starts a save without awaiting it, so the writes must land before the clock moves
      // on.
      await settled()
    }

    for (let day = 0; day < DAYS; day++) {
      at(day, beforeGreenwich)
      await visitShortly(day % 3 ? 4 : 1)
      at(day, afterGreenwich)
      if (day % 4 === 1) {
        // Left in the middle of its steps, in the evening.
        await visitShortly(3)
        continue
      }
      if (day % 4 === 3) {
        at(day, '23:57')
        const late = await visit(2)
        // Runs from 23:57 to 00:02, so the engine's midnight timer fires while the session is
        // open.
        await pass(late.engine, 5 * MINUTE)
        late.leave()
        await settled()
        continue
      }
      await visitShortly()

      at(day, '21:00')
      const again = await visit()
      again.leave()
      await settled()
      // `day` stands on both sides only so that a failure names it.
      expect([day, again.given, again.engine.getSession().isComplete]).toEqual([day, 0, true])
      const home = activeTotals({
        ...(await getAllDeckStats()),
        decks: await getDecks(),
        activeWordbook: null,
      })
      expect([home.due, await getNewCardAllowance(home.reviewCount)]).toEqual([0, 0])
      const { newLearned, totalLearned } = (await getDailyStats(1))[0]!
      const { counters } = again.engine.getSession()
      expect([newLearned, totalLearned]).toEqual([counters.newLearned, counters.totalLearned])
    }

    const logs = await db.revlogs.toArray()
    // Without enough reviews the loops below could pass while checking little.
    expect(logs.length).toBeGreaterThan(200)
    for (const [id] of reviews) {
      const own = logs.filter(({ cardId }) => cardId === id)
      const intervals = own.map(({ interval }) => interval)
      expect([id, intervals]).toEqual([id, intervalsInGreenwich(own)])
    }
    const due = await db.cards.filter(({ interval }) => interval >= SEC_PER_DAY).toArray()
    for (const { interval, lastReviewAt, nextReviewAt } of due) {
      // An interval of 259,200 seconds is three days: a card rated late on Monday must fall due on
      // Thursday's date, whatever the hour.
      expect(dateKey(nextReviewAt)).toBe(dateKey(addDays(lastReviewAt, interval / SEC_PER_DAY)))
    }
  },
  120_000,
)
