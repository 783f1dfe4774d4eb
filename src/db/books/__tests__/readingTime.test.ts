/*
 * Checks that reading time is cut at clock hours, added up and shown in a book's archive, and that
 * read words are kept without duplicates. The fake IndexedDB is imported first, so that it exists
 * by the time the database module loads. Each test starts with empty tables and a single book, id
 * 1. Tests that depend on the local clock switch to Berlin time before they make any date.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import {
  addStagedWord,
  type Book,
  db,
  getBookArchive,
  getReadingDataVersion,
  recordWordLookup,
  splitByHour,
  upsertReadingExposure,
  upsertReadingExposureUnit,
  upsertReadingTime,
} from '../../database'

const zone = process.env.TZ
/**
 * Text without an offset is read as local time, so the time zone must be set before this is
 * called.
 */
const at = (text: string) => new Date(text).getTime()

beforeEach(async () => {
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.books.add({ id: 1 } as Book)
})
afterEach(() => {
  process.env.TZ = zone
})

// Expected slices read "date hour seconds". In the autumn case 02:30 means its first occurrence:
// half an hour plus the repeated hour gives 5400 seconds, all under hour 2.
test.each([
  ['2024-05-01T10:59:30', '2024-05-01T11:00:30', ['2024-05-01 10 30', '2024-05-01 11 30']],
  ['2024-05-01T23:59:50', '2024-05-02T00:00:10', ['2024-05-01 23 10', '2024-05-02 0 10']],
  ['2024-05-01T10:00:00', '2024-05-01T10:00:00', []],
  // Clocks go forward at 2 and, in the other case, back at 3.
  ['2024-03-31T01:59:00', '2024-03-31T03:01:00', ['2024-03-31 1 60', '2024-03-31 3 60']],
  ['2024-10-27T02:30:00', '2024-10-27T03:00:10', ['2024-10-27 2 5400', '2024-10-27 3 10']],
])('the time from %s to %s is cut at the hours', (start, end, slices) => {
  process.env.TZ = 'Europe/Berlin'
  const cut = splitByHour(at(start), at(end))
  expect(cut.map(({ dateKey, hour, deltaMs }) => `${dateKey} ${hour} ${deltaMs / 1000}`)).toEqual(
    slices,
  )
})

test('reading times add up, also when they are stored at the same moment', async () => {
  const slice = { dateKey: '2024-05-01', hour: 9, deltaMs: 100, isNewSession: false }
  const version = getReadingDataVersion()
  // Hour 9 gets 100 from both calls, hour 10 gets 100 once, so the day holds 300. The slice of 0
  // ms leaves no row for hour 11, and book 0, which has no record, neither stores time nor raises
  // the version.
  await Promise.all([
    upsertReadingTime(1, [
      { ...slice, isNewSession: true },
      { ...slice, hour: 10 },
    ]),
    upsertReadingTime(1, [slice, { ...slice, hour: 11, deltaMs: 0 }]),
    upsertReadingTime(0, [slice]),
  ])
  expect(await db.readingSessions.toArray()).toMatchObject([{ totalMs: 300, sessions: 1 }])
  const hours = await db.readingHourly.toArray()
  expect(hours.map(({ hour, totalMs }) => [hour, totalMs])).toEqual([
    [9, 200],
    [10, 100],
  ])
  expect(getReadingDataVersion()).toBe(version + 2)

  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // NaN is no valid IndexedDB key, so the second slice fails. The good slice before it must be
  // undone too, which the unchanged total of 300 shows.
  const broken = { ...slice, dateKey: Number.NaN as never }
  await upsertReadingTime(1, [slice, broken])
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  expect(getReadingDataVersion()).toBe(version + 2)
  expect(await db.readingSessions.toArray()).toMatchObject([{ totalMs: 300 }])
})

test('what was read is kept once for each section and unit', async () => {
  await upsertReadingExposure(1, 'a', ['run'], 1, 2)
  await upsertReadingExposure(1, 'a', ['dash'], 3, 4)
  await upsertReadingExposure(1, 'a', [], 5, 6)
  // The same unit read again under another section replaces the first record instead of adding
  // one.
  await upsertReadingExposureUnit(1, 'a', '0::x', ['run'], 1)
  await upsertReadingExposureUnit(1, 'b', '0::x', ['run'], 2)
  expect(await db.readingExposure.toArray()).toMatchObject([{ lemmas: ['dash'], dwellEndMs: 4 }])
  expect(await db.readingExposureUnits.toArray()).toMatchObject([
    { sectionHref: 'b', visibleAt: 2 },
  ])
})

test("a book's archive shows its last seven days across a clock change", async () => {
  process.env.TZ = 'Europe/Berlin'
  // Half past midnight, two days after the spring change: six times 24 hours back would land at
  // 23:30 on 26 March, a day too early.
  const now = at('2024-04-02T00:30')
  const slice = { hour: 9, deltaMs: 600, isNewSession: false }
  await upsertReadingTime(1, [
    { ...slice, dateKey: '2024-03-27' },
    { ...slice, dateKey: '2024-04-02', isNewSession: true },
    { ...slice, dateKey: '2024-03-01', isNewSession: true },
  ])
  await addStagedWord(makeStagedWord({ cardId: 3 }))
  await addStagedWord(makeStagedWord({ word: 'dash' }))
  await recordWordLookup('Word', 1)
  await recordWordLookup('word ', 1)
  // Three days of 600 ms make 1800, and two sessions give an average of 900. The first of March
  // counts in the totals but lies outside the seven days.
  expect(await getBookArchive(1, now)).toMatchObject({
    totalMs: 1800,
    dayCount: 3,
    sessionCount: 2,
    avgSessionMs: 900,
    lookupCount: 2,
    wordCount: 2,
    cardCount: 1,
    highlightCount: 0,
    recentDays: [true, false, false, false, false, false, true],
    recentWeekdays: [3, 4, 5, 6, 0, 1, 2],
    dailyEntries: [
      { dateKey: '2024-04-02', totalMs: 600 },
      { dateKey: '2024-03-27', totalMs: 600 },
      { dateKey: '2024-03-01', totalMs: 600 },
    ],
    hasAny: true,
  })
  // Without any sessions the average must come out as 0, not NaN, and the last reading as 0, not
  // minus infinity.
  expect(await getBookArchive(2, now)).toMatchObject({
    avgSessionMs: 0,
    lastReadAt: 0,
    hasAny: false,
  })
})
