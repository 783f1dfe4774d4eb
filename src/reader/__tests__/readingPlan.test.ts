/*
 * Runs the reading plan against an in-memory IndexedDB, with a mock in place of the text
 * extraction, so that each test chooses a book's word counts. The first tests call the plain
 * arithmetic of words and days; the later ones store plans, move them by recorded positions and
 * read the row back. Database and mock are shared, so both are set anew before each test.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { waitFor } from '../../../tests/fixtures/waitFor'
import { type Book, type BookReadingPlan, db } from '../../db/database'
import { ANALYZER_VERSION } from '../../vocab/book/lemmaProfile'
import {
  applyReadingPlan,
  getReadingPlan,
  getReadingPlanTask,
  markReadingPlanNotified,
  recordReadingPlanPosition,
  subscribeReadingPlanCompletion,
} from '../readingPlan'
import {
  averageWordsPerDay,
  computeBoundaries,
  computeCumulativeWords,
  currentDayAt,
  deriveReadingPlanStats,
  globalWordAt,
  isValidTargetDays,
  spineIndexFromCfi,
} from '../readingPlanDays'

const extract = vi.hoisted(() => vi.fn())
vi.mock('../../vocab/bookTextExtractor', () => ({
  ANALYZER_VERSION,
  extractBookLemmaFreq: extract,
}))

const book = { id: 1, size: 3, addedAt: 5, data: new ArrayBuffer(3) } as Book
/**
 * The first section has no words, so sections 0 and 1 both begin at word 0.
 */
const profile = {
  totalTokens: 100,
  lemmaFreq: { run: 100 },
  sectionCount: 3,
  analyzerVersion: ANALYZER_VERSION,
  sectionWords: [0, 40, 60],
}

beforeEach(async () => {
  extract.mockReset().mockResolvedValue(profile)
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.books.put(book)
})

// Day ends are rounded up: 1000 / 3 gives 334, 667 and 1000. Five words fill only 5 of 30 days,
// and a book without words has no day.
test.each([
  [1000, 3, [0, 334, 667, 1000]],
  [5, 30, [0, 1, 2, 3, 4, 5]],
  [0, 30, [0]],
])('%i words in %i days end at %j', (words, days, boundaries) => {
  expect(computeBoundaries(words, days)).toEqual(boundaries)
})

test('places in a book are counted in words and days', () => {
  expect([0, 366, 7.5, 365].map(isValidTargetDays)).toEqual([false, false, false, true])
  // Spine steps are even and start at 2, so step 14 is index 14 / 2 - 1 = 6. Odd steps and step 0
  // name no section.
  const cfis = [
    'epubcfi(/6/14!/4/2)',
    ' epubcfi(/6/2[a]!/4)',
    'epubcfi(/6/3!/4)',
    'epubcfi(/6/0)',
    '',
  ]
  expect(cfis.map(spineIndexFromCfi)).toEqual([6, 0, null, null, null])

  const counts = {
    totalWords: 100,
    sectionWords: [0, 40, 60],
    cumulativeWords: computeCumulativeWords([0, 40, 60]),
    boundaries: [0, 34, 67, 100],
  }
  // Section 1 holds words 0 to 40, so half of it is word 20. A fraction above 1 counts as 1 and
  // NaN as 0; a section outside 0 to 2 gives null.
  const words = [
    [1, 0.5],
    [2, 7],
    [2, Number.NaN],
    [3, 0],
    [-1, 0],
    [null, 0],
  ] as const
  expect(words.map(([section, fraction]) => globalWordAt(counts, section, fraction))).toEqual([
    20,
    100,
    40,
    null,
    null,
    null,
  ])
  // Word 34 already opens day 2, while the end of the book stays in the last day.
  expect([0, 33, 34, 100].map((word) => currentDayAt(word, counts.boundaries, 100))).toEqual([
    1, 1, 2, 3,
  ])
  expect(averageWordsPerDay(counts as BookReadingPlan)).toBe(33)
  const at = (lastWord: number, furthestWord: number) =>
    deriveReadingPlanStats({ ...counts, lastWord, furthestWord })
  expect(at(10, 67)).toEqual({
    actualDays: 3,
    currentDay: 1,
    completedDays: 2,
    nextUnreadDay: 3,
    readPercent: 67,
  })
  expect(at(100, 100)).toMatchObject({ completedDays: 3, nextUnreadDay: null, readPercent: 100 })
})

test('a book is counted once, and a new target keeps the progress', async () => {
  const position = { cfi: 'epubcfi(/6/4!/4)', fraction: 1 }
  let finish = (_: typeof profile) => {}
  // The extraction stays open until `finish` is called, so both requests overlap and have to share
  // it.
  extract.mockReturnValue(new Promise((resolve) => (finish = resolve)))
  const requests = [applyReadingPlan(book, 2), applyReadingPlan(book, 2)]
  await waitFor(() => expect(extract).toHaveBeenCalled())
  expect(getReadingPlanTask(1)).not.toBeNull()
  finish(profile)
  expect(await Promise.all(requests)).toMatchObject(
    Array(2).fill({ ok: true, plan: { boundaries: [0, 50, 100] } }),
  )
  expect(getReadingPlanTask(1)).toBeNull()

  await db.bookReadingPlan.clear()
  // The position is the end of section 1, word 40. At 20 words a day that is two days, noted as
  // notified from the start.
  expect(await applyReadingPlan(book, 5, position)).toMatchObject({
    plan: { lastWord: 40, furthestWord: 40, lastNotifiedDay: 2 },
  })
  await recordReadingPlanPosition(1, 1, 0)
  // Going back to word 0 leaves the furthest word, whose 40 words make four days at 10 a day.
  expect(await applyReadingPlan(book, 10)).toMatchObject({
    plan: { lastWord: 0, furthestWord: 40, lastNotifiedDay: 4 },
  })
  expect(extract).toHaveBeenCalledOnce()
  expect(await db.bookAnalysis.get(1)).toMatchObject({ uniqueLemmaCount: 1, totalTokens: 100 })

  await db.bookAnalysis.clear()
  await applyReadingPlan({ ...book, size: 4 }, 10)
  expect(extract).toHaveBeenCalledTimes(2)
})

test('a plan that cannot be made says why', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await applyReadingPlan(book, 0)).toEqual({ ok: false, reason: 'invalid' })
  extract.mockResolvedValue({ ...profile, sectionWords: [] })
  expect(await applyReadingPlan(book, 7)).toEqual({ ok: false, reason: 'empty' })
  extract.mockRejectedValue(new Error('damaged'))
  expect(await applyReadingPlan(book, 7)).toEqual({ ok: false, reason: 'error' })
  log.mockRestore()
  expect(await getReadingPlan(1)).toBeUndefined()
})

test('a completed day is announced until it is marked', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await applyReadingPlan(book, 2)
  const heard = vi.fn()
  const stops = [
    subscribeReadingPlanCompletion(() => {
      // A listener that fails must neither keep the next one from being called nor make the
      // recording fail.
      throw new Error('no screen')
    }),
    subscribeReadingPlanCompletion(heard),
  ]
  // In words these are 46, 52, 58 and 58, with day 1 ending at 50. The three places past it give
  // two announcements.
  for (const fraction of [0.1, 0.2, 0.3, 0.3]) await recordReadingPlanPosition(1, 2, fraction)
  expect(heard.mock.calls).toEqual(
    Array(2).fill([{ bookId: 1, completedDays: 1, actualDays: 2, dayWords: 50 }]),
  )
  await markReadingPlanNotified(1, 1)
  await recordReadingPlanPosition(1, 2, 0.4)
  expect(heard).toHaveBeenCalledTimes(2)
  for (const stop of stops) stop()
  log.mockRestore()
})

test('a plan follows the pages that are turned, not a look at the end of the book', async () => {
  const long = { ...profile, totalTokens: 10_000, sectionWords: [2000, 6000, 2000] }
  extract.mockResolvedValue(long)
  await applyReadingPlan(book, 10)
  // Chapters begin at words 0, 2000 and 8000. A jump far ahead, to 10,000 or 5000, leaves the
  // furthest word alone, and so does the first turn after 5000; the second, to 6200, counts again.
  // A short step ahead counts even as a jump, as from 1000 to 1200.
  const moves: [section: number, fraction: number, jumped: boolean, furthestWord: number][] = [
    [0, 0.5, false, 1000],
    [2, 1, true, 1000],
    [2, 0.9, false, 1000],
    [0, 0.6, true, 1200],
    [0, 0.8, false, 1600],
    [1, 0.5, true, 1600],
    [1, 0.6, false, 1600],
    [1, 0.7, false, 6200],
    [1, 0.75, true, 6500],
  ]
  for (const [section, fraction, jumped, furthestWord] of moves) {
    await recordReadingPlanPosition(1, section, fraction, jumped)
    expect(await getReadingPlan(1)).toMatchObject({ furthestWord })
  }
})

// The new count is 2000, 4000 and 6000 words. Word 7000 lay 3000 words into the third chapter and
// becomes 6000 + 3000; a finished plan stays finished; with nothing read before, the present place
// counts, half of 2000.
test.each([
  [2, 'the same place in a chapter', [0, 4000, 6000], { lastWord: 1000, furthestWord: 7000 }, 9000],
  [3, 'a chapter that had been left out', [0, 6000], { lastWord: 0, furthestWord: 0 }, 1000],
  [4, 'a finished plan', [0, 4000], { lastWord: 0, furthestWord: 4000 }, 12_000],
])(
  'a plan of earlier rules is counted anew while the user reads: %i, %s',
  async (bookId, _, earlier, place, furthestWord) => {
    extract.mockResolvedValue({ ...profile, totalTokens: 12_000, sectionWords: [2000, 4000, 6000] })
    const sectionWords = [...earlier, 0].slice(0, 3)
    const cumulativeWords = computeCumulativeWords(sectionWords)
    const totalWords = cumulativeWords.at(-1)!
    await db.books.put({ ...book, id: bookId })
    await db.epubProgress.put({ cfi: 'epubcfi(/6/2!/4)', fraction: 0.5, bookId } as never)
    await db.bookReadingPlan.put({
      ...{ bookId, targetDays: 12, sectionWords, cumulativeWords, totalWords, algoVersion: 1 },
      ...{ boundaries: [0, totalWords], lastNotifiedDay: 0, ...place },
    } as never)
    await recordReadingPlanPosition(bookId, 0, 0.5)
    // The new count may end after the recording has resolved, so the stored version is awaited.
    await waitFor(async () =>
      expect(await getReadingPlan(bookId)).toMatchObject({ algoVersion: 2 }),
    )
    expect(await getReadingPlan(bookId)).toMatchObject({ targetDays: 12, furthestWord })
  },
)
