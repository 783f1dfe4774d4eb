/*
 * Runs the study engine against an in-memory database under a fake clock, and checks what it shows
 * as well as what it stores. A test fills the tables, opens an engine through `study`, rates cards
 * or lets time pass, then reads the session and the database. The tests share one database and the
 * `leave` variable, which the hooks clear and call around each test. Opening a second engine
 * stands for another tab or a later visit, depending on whether the first was left before.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import {
  type Card,
  CardType,
  db,
  getDailySession,
  getDailyStats,
  getSetting,
  saveDailySession,
  setSetting,
} from '../../../db/database'
import { addDays, dateKey, startOfDay } from '../../../utils/time/days'
import { createStudyEngine, type StudyEngine } from '../engine'
import { current, openStudy, pass, rate, settled } from './studySteps'

const MORNING = new Date('2024-05-10T09:00').getTime()
const MINUTE = 60_000
const BOOK = 1

/**
 * Ends the engine opened last. Tests that leave by themselves do not reset it, so it may be called
 * a second time after them.
 */
let leave: () => void = () => {}

beforeEach(async () => {
  // Only the clock and its timers are faked. `setImmediate` stays real, and the test of a running
  // save awaits one to let pending work go on.
  vi.useFakeTimers({
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    now: MORNING,
  })
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.decks.add({ id: BOOK, name: 'A book', description: '', source: 'book', createdAt: 0 })
})

afterEach(async () => {
  // Leaving and settling come before the mocks and the clock are restored, so that the engine
  // finishes its work in the conditions of its own test.
  leave()
  await settled()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

async function study(scope = String(BOOK)): Promise<StudyEngine> {
  const opened = await openStudy(scope)
  // Overwrites the function of an engine opened before, so with two engines in a test only the
  // later one is left at the end.
  leave = opened.leave
  return opened.engine
}

/**
 * Cards that are due today: last reviewed five days ago with an interval of 5 * 86,400 = 432,000
 * seconds, and due since the start of the day.
 */
function reviews(...ids: number[]): Card[] {
  return ids.map((id) =>
    makeCard({
      id,
      type: CardType.Review,
      interval: 5 * 86_400,
      stability: 5,
      lastReviewAt: addDays(MORNING, -5),
      nextReviewAt: startOfDay(MORNING),
    }),
  )
}

/**
 * Ids run on from the first one: `newCards(2, 3)` makes 2, 3 and 4. The extra fields are spread
 * last and win over the defaults.
 */
const newCards = (from: number, count: number, fields: Partial<Card> = {}) =>
  Array.from({ length: count }, (_, i) => makeCard({ id: from + i, ...fields }))

test('a day with a review, a new card and its steps comes to its end', async () => {
  await db.cards.bulkAdd([...reviews(1), ...newCards(2, 1)])
  const engine = await study()
  expect(current(engine)).toBe(1)
  // The order shows the review before the new card. Throughout these tests a 3 sends a new card
  // through its steps, while a 5 finishes it with one rating.
  await rate(engine, 3)
  expect(current(engine)).toBe(2)
  await rate(engine, 3)

  // Only the ten-minute step is left: it may be answered early, or waited for.
  expect(current(engine)).toBe(2)
  const { timerDeadlines, isComplete } = engine.getSession()
  // Keyed by card id. The clock has not moved since the start, so the deadline is exactly ten
  // minutes after the morning.
  expect(timerDeadlines).toEqual({ 2: MORNING + 10 * MINUTE })
  expect(isComplete).toBe(false)

  await pass(engine, 10 * MINUTE)
  expect(engine.getSession().timerDeadlines).toEqual({})
  await rate(engine, 3)
  // The 600 seconds are the ten minutes that passed before the last rating, and they fall to the
  // new card. Card 2 was rated three times but adds one to each count.
  expect(engine.getSession()).toMatchObject({
    isComplete: true,
    currentCard: null,
    queue: [],
    counters: { totalLearned: 2, newLearned: 1, studyTime: 600, newCardTime: 600 },
  })
  expect(JSON.parse((await getSetting('daily_2024-05-10')) ?? '')).toMatchObject({
    totalLearned: 2,
    newLearned: 1,
    studyTime: 600,
  })
})

test('the first due card can be turned over and rated before the day is read', async () => {
  await db.cards.bulkAdd([...reviews(1), ...newCards(2, 1)])
  // Built directly instead of through `study`, so that the test can go on as soon as the session
  // is loaded.
  const engine = createStudyEngine(String(BOOK))
  leave = engine.start()
  await settled(() => engine.getSession().loaded)
  // Whatever the rest of the day takes, these come first.
  engine.flipCard()
  const rating = engine.evaluate(3)
  // The rating is still pending here, so the first card stays open on screen. Leaving before it is
  // awaited must not lose it: the stored day counts it afterwards.
  expect(engine.getSession()).toMatchObject({ currentCard: { id: 1 }, isFlipped: true })
  leave()
  await rating
  expect(engine.getSession()).toMatchObject({ currentCard: { id: 2 }, isFlipped: false })
  expect(await getDailySession()).toMatchObject({ totalLearned: 1 })
})

test('a card that falls due does not take the place of the one being read', async () => {
  await db.cards.bulkAdd(newCards(1, 2))
  const engine = await study()
  await rate(engine, 3)
  await rate(engine, 3)
  expect(current(engine)).toBe(1)
  // Its minute is the next to end, so the same card comes back at once.
  await rate(engine, 0)
  expect(engine.getSession()).toMatchObject({ currentCard: { id: 1 }, isFlipped: false })
  engine.flipCard()
  // Eleven minutes are enough for the one-minute step of card 1 and the ten-minute step of card 2.
  // Card 2 is due by then, but must wait until the open card has been rated.
  await pass(engine, 11 * MINUTE)
  expect(engine.getSession()).toMatchObject({ currentCard: { id: 1 }, isFlipped: true })
  await rate(engine, 3)
  expect(engine.getSession()).toMatchObject({ currentCard: { id: 2 }, isFlipped: false })
})

test('whatever was rated is kept when the page dies at once', async () => {
  await db.cards.bulkAdd([...reviews(1), ...newCards(2, 2)])
  const killed = createStudyEngine(String(BOOK))
  // The returned leave function is dropped on purpose of the scenario: this engine never gets to
  // end its visit, so the counts must have been written with the ratings themselves.
  killed.start()
  await settled()
  await killed.evaluate(3)
  await killed.evaluate(5)
  await settled()
  expect(await getDailyStats(1)).toMatchObject([{ totalLearned: 2, newLearned: 1 }])

  const engine = await study()
  expect(engine.getSession().counters).toMatchObject({ totalLearned: 2, newLearned: 1 })
  expect(engine.getSession().queue.map(({ id }) => id)).toEqual([3])
})

test('a rating that can not be written leaves card and counters as they were', async () => {
  await db.cards.bulkAdd(reviews(1, 2))
  const engine = await study()
  // Only the first write of a log fails, so the same rating can be repeated below. The unchanged
  // interval shows that the card is not stored without its log.
  vi.spyOn(db.revlogs, 'add').mockRejectedValueOnce(new Error('disk full'))
  await expect(engine.evaluate(3)).rejects.toThrow('disk full')
  expect(engine.getSession()).toMatchObject({
    phase: 'studying',
    currentCard: { id: 1 },
    counters: { totalLearned: 0 },
  })
  expect(await db.cards.get(1)).toMatchObject({ interval: 5 * 86_400 })
  await rate(engine, 3)
  expect(current(engine)).toBe(2)
})

test('two tabs add to the same day', async () => {
  await db.cards.bulkAdd([...reviews(1), ...newCards(2, 3)])
  const forgotten = await study()
  // This engine is hidden but not left, and keeps the session it had before the second one starts
  // rating.
  forgotten.hide()
  await settled()
  const engine = await study()
  await rate(engine, 3)
  await rate(engine, 5)
  await pass(engine, MINUTE)
  expect(await getDailySession()).toMatchObject({ totalLearned: 2, newLearned: 1 })

  // Without a look at the clock the other tab still shows the first card, which is scheduled already.
  const before = await db.cards.get(1)
  // The late rating of card 1 changes neither the card nor the logs. It does bring the session up
  // to date: the counts of the other tab are taken over, and cards 1 and 2 leave the queue.
  await rate(forgotten, 0)
  expect(await db.cards.get(1)).toEqual(before)
  expect(await db.revlogs.count()).toBe(2)
  expect(forgotten.getSession().counters).toMatchObject({ totalLearned: 2, newLearned: 1 })
  expect(forgotten.getSession().queue.map(({ id }) => id)).toEqual([3, 4])

  await rate(engine, 5)
  // Card 3 was finished in the other tab, so waking alone must move this one on to card 4.
  forgotten.wake()
  await settled(() => current(forgotten) === 4)
})

test.each([
  ['deleted', () => db.cards.delete(1)],
  ['hidden, being mastered,', () => db.cards.update(1, { deckId: 9, nextReviewAt: -1 })],
])('a card that was %s meanwhile gets no log, and the next one comes', async (_, remove) => {
  await db.cards.bulkAdd([...reviews(1), ...newCards(2, 1)])
  const engine = await study()
  await remove()
  // Undefined for the deleted card. The comparison at the end therefore also proves that the
  // rating does not write the card back.
  const removed = await db.cards.get(1)
  await rate(engine, 3)
  expect([await db.revlogs.count(), current(engine)]).toEqual([0, 2])
  expect(await db.cards.get(1)).toEqual(removed)
})

test('a rating is not taken back over a later one from another tab', async () => {
  await db.cards.bulkAdd(reviews(1))
  const engine = await study()
  await rate(engine, 0)
  // After a 0 the card waits one minute, and then the second engine can show and rate it.
  vi.advanceTimersByTime(MINUTE)
  const other = await study()
  await rate(other, 0)
  const rated = await db.cards.get(1)
  vi.spyOn(console, 'error').mockReturnValue()
  // Taking the first rating back would overwrite the later state of the card, so the undo is
  // refused and both logs remain.
  expect(await engine.undoLastRating()).toBe(false)
  expect(await db.cards.get(1)).toEqual(rated)
  expect(await db.revlogs.count()).toBe(2)
})

test('a clock that is set forward and back again takes nothing from the day', async () => {
  await db.cards.bulkAdd(newCards(1, 3))
  const engine = await study()
  await rate(engine, 5)
  // One day forward, then back to the first day. The wait expects 1 - 1 = 0 new cards on the next
  // day and 1 - 0 = 1 after the return, when the stored counts must reappear.
  for (const day of [1, 0]) {
    vi.setSystemTime(addDays(MORNING, day) + MINUTE)
    engine.wake()
    await settled(() => engine.getSession().counters.newLearned === 1 - day)
  }
  expect(engine.getSession().counters).toMatchObject({ totalLearned: 1, newLearned: 1 })
  expect(await getDailySession()).toMatchObject({ totalLearned: 1, newLearned: 1 })
})

test('the last rating can be taken back once', async () => {
  await db.cards.bulkAdd([...newCards(1, 1), ...reviews(2)])
  const before = await db.cards.get(2)
  const engine = await study()
  await rate(engine, 5)
  await rate(engine, 5)
  expect(engine.getSession().isComplete).toBe(true)

  // The review came first, so the last rating is that of new card 1. It becomes new again and both
  // counts drop by one, from 2 to 1 and from 1 to 0.
  expect(await engine.undoLastRating()).toBe(true)
  expect(engine.getSession()).toMatchObject({
    currentCard: { id: 1, type: CardType.New },
    isComplete: false,
    counters: { totalLearned: 1, newLearned: 0 },
  })
  // There is no second step back: the review of card 2 keeps its log and its changed review time.
  expect(await engine.undoLastRating()).toBe(false)
  expect(await db.revlogs.count()).toBe(1)
  expect((await db.cards.get(2))?.lastReviewAt).not.toBe(before?.lastReviewAt)
})

test('a finished timer does not come back at the next visit', async () => {
  await db.cards.bulkAdd(newCards(1, 1))
  const engine = await study()
  await rate(engine, 3)
  await pass(engine, MINUTE)
  // The deadline is stored while the card waits. The final rating must remove it from the stored
  // day too, or the next visit would not be complete.
  expect((await getDailySession())?.timerDeadlines).toEqual({ 1: MORNING + 10 * MINUTE })
  await rate(engine, 5)
  leave()
  await settled()
  expect((await getDailySession())?.timerDeadlines).toEqual({})
  expect((await study()).getSession().isComplete).toBe(true)
})

test('leaving before the day was read keeps what was stored', async () => {
  const stored = { sessionDate: dateKey(MORNING), totalLearned: 9, newLearned: 7 }
  await saveDailySession(stored)
  const engine = createStudyEngine(String(BOOK))
  // Starts the engine and leaves at once, before any reading can have ended. Zero counts from the
  // unread session must not replace the stored 9 and 7.
  engine.start()()
  await settled()
  expect(await getDailySession()).toMatchObject(stored)
})

test('midnight brings a new day while a card is on screen', async () => {
  await setSetting('daily_card_cap', '1')
  await db.cards.bulkAdd([...reviews(1, 9), ...newCards(2, 3)])
  vi.setSystemTime(new Date('2024-05-10T23:59:45'))
  const engine = await study()
  await rate(engine, 3)
  await rate(engine, 5)
  engine.flipCard()

  // From 23:59:45 one minute leads to 00:00:45 of the next day. The open card is closed, the undo
  // is gone and the counts start from zero, while the two ratings stay with the old day.
  await pass(engine, MINUTE)
  expect(engine.getSession()).toMatchObject({
    isFlipped: false,
    undo: null,
    currentCard: { id: 9 },
    counters: { sessionDate: '2024-05-11', totalLearned: 0, newLearned: 0 },
  })
  expect(JSON.parse((await getSetting('daily_2024-05-10')) ?? '').totalLearned).toBe(2)
  expect(JSON.parse((await getSetting('daily_2024-05-11')) ?? '').totalLearned).toBe(0)
})

test('new cards follow from book to book up to the daily number', async () => {
  await db.decks.add({ id: 2, name: 'Next', description: '', source: 'book', createdAt: 1 })
  await db.cards.bulkAdd([...newCards(1, 2), ...newCards(101, 60, { deckId: 2 })])
  await setSetting('daily_card_cap', '55')
  const engine = await study('1,2')
  const seen: (number | null)[] = []
  // Ends because a 5 finishes each new card at once; with lower ratings the same ids would come
  // round again and the list would not match.
  while (current(engine) !== null) {
    seen.push(current(engine))
    await rate(engine, 5)
  }
  // The daily number of 55 is filled with the 2 cards of the first book and 53 of the 60 in the
  // second, which are the ids 101 to 153.
  expect(seen).toEqual([1, 2, ...newCards(101, 53).map(({ id }) => id)])
  expect(engine.getSession()).toMatchObject({ isComplete: true, counters: { newLearned: 55 } })
})

test('a second visit brings only the new cards that the day still wants', async () => {
  await setSetting('daily_card_cap', '3')
  await db.cards.bulkAdd(newCards(1, 60))
  const first = await study()
  await rate(first, 5)
  await rate(first, 5)
  leave()
  await settled()
  const second = await study()
  // Two of the three new cards for the day are learned, so one place is left and card 3 takes it.
  expect(second.getSession().queue.map(({ id }) => id)).toEqual([3])
  await rate(second, 5)
  expect(second.getSession().isComplete).toBe(true)
})

test('after a visit to the reader no new card is passed over', async () => {
  await db.cards.bulkAdd(newCards(1, 120))
  await setSetting('daily_card_cap', '100')
  const engine = await study()
  for (let i = 0; i < 20; i++) await rate(engine, 5)
  engine.captureSnapshot()
  leave()
  await settled()

  const back = await study()
  expect(back.getSession().counters).toMatchObject({ totalLearned: 20, newLearned: 20 })
  const seen: (number | null)[] = []
  while (current(back) !== null) {
    seen.push(current(back))
    await rate(back, 5)
  }
  // 100 for the day less the 20 learned leaves 80, the ids 21 to 100. A gap or a repeat after the
  // snapshot would show in this list.
  expect(seen).toEqual(newCards(21, 80).map(({ id }) => id))
})

test('a visit to the reader brings new cards and settings, and the same card again', async () => {
  await db.cards.bulkAdd([...reviews(1, 2), ...newCards(3, 1)])
  const engine = await study()
  await rate(engine, 0)
  vi.advanceTimersByTime(6 * MINUTE)
  expect(current(engine)).toBe(3)
  engine.captureSnapshot()
  leave()
  await db.cards.bulkAdd(newCards(4, 9))
  await setSetting('daily_card_cap', '5')
  await settled()

  const back = await study()
  expect(current(back)).toBe(3)
  // Card 3 stays in front because it was on screen. The raised number allows five new cards, 3 to
  // 7, and the two reviews do not use up any of it.
  expect(back.getSession().queue.map(({ id }) => id)).toEqual([3, 2, 1, 4, 5, 6, 7])
})

test.each([
  ['open', 'the same day', 0, true],
  ['face up', 'the next day', 1, false],
])('a card left open for the reader lies %s on %s', async (_, __, days, isFlipped) => {
  await db.cards.bulkAdd(reviews(1))
  // What was left outlives the test, and would be resumed by another one of that day.
  const left = addDays(MORNING, 30)
  vi.setSystemTime(left)
  const engine = await study()
  engine.flipCard()
  engine.captureSnapshot()
  leave()
  await settled()

  // The snapshot keeps the card open only within its own day; a day later the card returns with
  // its front showing.
  vi.setSystemTime(addDays(left, days))
  expect((await study()).getSession()).toMatchObject({ currentCard: { id: 1 }, isFlipped })
})

test('an edited card keeps its new text through rating and undo', async () => {
  await db.cards.bulkAdd(newCards(1, 2))
  const engine = await study()
  const texts = () => engine.getSession().queue.map(({ back }) => back)
  for (const card of engine.getSession().queue) {
    // The interval of 99 must not get in: only the content of an edit is taken over, and the
    // interval is 0 again after the undo.
    engine.updateCardContent({ ...card, back: `edited ${card.id}`, interval: 99 })
  }
  expect(texts()).toEqual(['edited 1', 'edited 2'])
  await rate(engine, 3)
  // After the rating, card 1 is second in the queue. This edit is newer than the undo entry, and
  // taking the rating back must not bring the older text with it.
  engine.updateCardContent({ ...engine.getSession().queue[1]!, back: 'edited again' })
  await engine.undoLastRating()
  expect(texts()).toEqual(['edited again', 'edited 2'])
  expect(engine.getSession().currentCard).toMatchObject({ back: 'edited again', interval: 0 })
})

test('what the user does while the day is being saved stays', async () => {
  await db.cards.bulkAdd(reviews(1, 2))
  const engine = await study()
  const saving = engine.save()
  // Lets the save get under way without waiting for its end, so the flip and the edit fall between
  // its start and its finish. Neither the save nor the wake may put an older session in their
  // place.
  await new Promise((done) => setImmediate(done))
  engine.flipCard()
  engine.updateCardContent({ ...engine.getSession().queue[1]!, back: 'edited' })
  await saving
  await engine.wake()
  expect(engine.getSession()).toMatchObject({ isFlipped: true, queue: [{}, { back: 'edited' }] })
})

test('study time stands still while nobody is there', async () => {
  await db.cards.bulkAdd(newCards(1, 1))
  const engine = await study()
  engine.noteActivity()
  // The clock moves on without any sign of activity, and only 60 of the 600 seconds are counted.
  // In the first test, where the time goes by through `pass`, all ten minutes count.
  vi.advanceTimersByTime(10 * MINUTE)
  await rate(engine, 3)
  expect(engine.getSession().counters.studyTime).toBe(60)
})
