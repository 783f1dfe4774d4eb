/*
 * Runs the trackers for position, reading time and exposure against the real database and local
 * storage, with a clock moved by hand. A test starts a tracker, feeds it reports or lets time
 * pass, then stops it or sends a page event. What was stored is read back afterwards, mostly by
 * polling, because the trackers write without being awaited.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { NavigationOrigin, ReaderLocation } from '../../../../engine/src/protocol'
import { type Book, type BookReadingPlan, db } from '../../../db/database'
import { getReadingPlan } from '../../readingPlan'
import { createExposureTracker } from '../exposureTracker'
import { readSavedProgress } from '../progressSaving'
import { createProgressTracker } from '../progressTracker'
import { createReadingTimeTracker } from '../readingTimeTracker'

const SECOND = 1000
let bookId = 0

beforeEach(async () => {
  // A fresh id keeps the tests apart: rows, parked records and the save states held in module
  // memory are all found by book.
  bookId += 1
  await db.books.put({ id: bookId } as Book)
  // Timeouts stay real, so advancing the clock does not fire the delayed save; the tests store
  // through a stop or a page event. The start lies ten seconds before a full hour, so a run of 40
  // seconds crosses it.
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    now: new Date('2024-05-10T10:59:50'),
  })
})
afterEach(() => vi.useRealTimers())

/**
 * The cast hides that the other fields are undefined; a test that needs pages or sections has to
 * spread them on top.
 */
const at = (cfi: string, chapterHref = 'one') => ({ cfi, chapterHref }) as ReaderLocation

describe('the reading position', () => {
  test.each<[string, [NavigationOrigin, string, number?][], string | undefined]>([
    [
      'opening saves nothing',
      [
        ['load', 'a'],
        ['restore', 'b'],
      ],
      undefined,
    ],
    [
      'the layout settling after a jump is no move',
      [
        ['navigation', 'a'],
        ['user', 'b', 799],
      ],
      'a',
    ],
    [
      'a later move is',
      [
        ['navigation', 'a'],
        ['user', 'b', 800],
      ],
      'b',
    ],
  ])('%s', async (_, reports, saved) => {
    const tracker = createProgressTracker(bookId, null, true)
    const stop = tracker.start()
    // Opening reports take neither saving branch. After the jump the guard lasts 800 ms, so a move
    // at 799 is shown but not saved, while one at exactly 800 replaces the jump's place.
    for (const [origin, cfi, after = 0] of reports) {
      vi.advanceTimersByTime(after)
      tracker.handleRelocated(at(cfi), origin)
    }
    stop()
    expect((await readSavedProgress(bookId))?.cfi).toBe(saved)
  })

  test('turning a page and back again keeps the stored place', async () => {
    const tracker = createProgressTracker(bookId, null, true)
    const stop = tracker.start()
    tracker.handleRelocated(at('a'), 'user')
    window.dispatchEvent(new Event('pagehide'))
    await readSavedProgress(bookId)
    // The first place is already written when these two arrive. The return to it must still
    // replace the waiting one; compared with the last written place alone it would be dropped as
    // unchanged, and the stop would store "b".
    tracker.handleRelocated(at('b'), 'user')
    tracker.handleRelocated(at('a'), 'user')
    stop()
    expect((await readSavedProgress(bookId))?.cfi).toBe('a')
  })

  test.each([
    ['in pages', null, 3, 400],
    ['in scrolled text', 0.5, 3, 300],
    ['to the end on the last screen', 0.75, 4, 500],
  ])('moves the reading plan %s', async (_, chapterFraction, chapterCurrentPage, lastWord) => {
    // The second chapter has 400 words after the first 100. Page 3 of 4 gives 100 + 300 = 400, the
    // scrolled fraction 0.5 gives 100 + 200 = 300, and page 4 of 4 counts as the whole chapter,
    // 500, despite its fraction of 0.75.
    const words = { sectionWords: [100, 400], cumulativeWords: [0, 100, 500], totalWords: 500 }
    const plan = { bookId, ...words, boundaries: [0, 500], lastWord: 0, furthestWord: 0 }
    await db.bookReadingPlan.put(plan as BookReadingPlan)
    const tracker = createProgressTracker(bookId, null, true)
    const stop = tracker.start()
    const page = { sectionIndex: 1, chapterFraction, chapterCurrentPage, chapterTotalPages: 4 }
    tracker.handleRelocated({ ...at('a'), ...page }, 'user')
    stop()
    await expect.poll(() => getReadingPlan(bookId)).toMatchObject({ lastWord })
  })

  test('outlasts a page that goes before the database has answered', async () => {
    const tracker = createProgressTracker(bookId, null, true)
    onTestFinished(tracker.start())
    tracker.handleRelocated(at('a'), 'user')
    // The failed write leaves nothing in the database, so the place can come back only from the
    // copy in local storage.
    vi.spyOn(db.epubProgress, 'put').mockRejectedValueOnce(new Error('the page has gone'))
    window.dispatchEvent(new Event('pagehide'))
    expect((await readSavedProgress(bookId))?.cfi).toBe('a')
  })

  test('outlasts a page that goes right after the book was left', async () => {
    const tracker = createProgressTracker(bookId, null, true)
    const stop = tracker.start()
    tracker.handleRelocated(at('a'), 'user')
    stop()
    const parked = () => localStorage.getItem(`nrp_dirty_${bookId}`)
    // This is checked before anything is awaited: the stop has to park the place synchronously.
    // The record goes once the write has succeeded, or a later opening would find it again.
    expect(parked()).toContain('"cfi":"a"')
    await expect.poll(parked).toBeNull()
    expect(await db.epubProgress.get(bookId)).toMatchObject({ cfi: 'a' })
  })

  test('waits on a full device until it can be stored', async () => {
    const put = vi.spyOn(db.epubProgress, 'put').mockRejectedValue(new Error('QuotaExceededError'))
    onTestFinished(() => put.mockRestore())
    const tracker = createProgressTracker(bookId, null, true)
    const stop = tracker.start()
    tracker.handleRelocated(at('a'), 'user')
    stop()
    // Reading takes the parked record out, and the failing write must put it back; the second
    // round would find nothing otherwise. Once writing works again, the next read moves the place
    // into the database.
    for (const _ of ['once', 'again']) expect((await readSavedProgress(bookId))?.cfi).toBe('a')
    put.mockRestore()
    await readSavedProgress(bookId)
    expect(await db.epubProgress.get(bookId)).toMatchObject({ cfi: 'a' })
  })
})

describe('reading time', () => {
  const day = () => db.readingSessions.where({ bookId }).first()

  test('a session across the hour is one session', async () => {
    const stop = createReadingTimeTracker(bookId).start()
    vi.advanceTimersByTime(40 * SECOND)
    stop()
    await expect.poll(day).toMatchObject({ totalMs: 40 * SECOND, sessions: 1 })
  })

  test('the hours for which the device slept are not counted', async () => {
    const tracker = createReadingTimeTracker(bookId)
    const stop = tracker.start()
    // Setting the clock moves the date without firing the intervals, as sleep does. Of the three
    // hours, 10,800 seconds, next to nothing may show up in the expected 75.
    vi.setSystemTime(Date.now() + 3 * 3600 * SECOND)
    tracker.noteActivity()
    vi.advanceTimersByTime(10 * SECOND)
    stop()
    await expect.poll(day).toMatchObject({ totalMs: 75 * SECOND, sessions: 2 })
  })

  test('a change to another window ends the count, also without a blur event', async () => {
    const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
    onTestFinished(() => hasFocus.mockRestore())
    const stop = createReadingTimeTracker(bookId).start()
    // No event is sent here, so the tracker has to notice the lost focus itself. Of the 40 seconds
    // that follow, 5 are counted.
    hasFocus.mockReturnValue(false)
    vi.advanceTimersByTime(40 * SECOND)
    stop()
    await expect.poll(day).toMatchObject({ totalMs: 5 * SECOND })
  })

  test('time parked twice is all added at the next opening', async () => {
    const tracker = createReadingTimeTracker(bookId)
    const stop = tracker.start()
    for (const seconds of [3, 4]) {
      tracker.noteActivity()
      vi.advanceTimersByTime(seconds * SECOND)
      document.dispatchEvent(new Event('freeze'))
    }
    stop()
    // Starts and stops at once, since opening the book is what collects parked time. The total of
    // 3 + 4 seconds shows that neither stretch is lost or counted twice.
    createReadingTimeTracker(bookId).start()()
    await expect.poll(day).toMatchObject({ totalMs: 7 * SECOND })
  })
})

test('only a chapter that the user moved in and stayed in counts as read', async () => {
  const tracker = createExposureTracker(bookId)
  const stop = tracker.start()
  // The first visit is long enough but began with a jump, the second is 1 ms short, and the third
  // just reaches the limit. Moving to another chapter ends the visit before it, and the stop ends
  // the last. No visible text is reported, so whole chapters are what gets recorded.
  for (const [href, origin, dwell] of [
    ['jumped', 'navigation', 10_000],
    ['skimmed', 'user', 2999],
    ['read', 'user', 3000],
  ] as const) {
    tracker.handleRelocated(at('a', href), origin)
    tracker.handleSectionText({ href, text: 'The lanterns burned.' })
    vi.advanceTimersByTime(dwell)
  }
  stop()
  await expect
    .poll(() => db.readingExposure.filter((row) => row.bookId === bookId).toArray(), {
      timeout: 90_000,
    })
    .toMatchObject([{ sectionHref: 'read', lemmas: expect.arrayContaining(['lantern']) }])
})
