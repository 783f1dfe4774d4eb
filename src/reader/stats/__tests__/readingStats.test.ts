/*
 * Checks period bounds, computed figures and their cache against an in-memory IndexedDB, which the
 * first import installs before the database module loads. Each test starts with empty tables, two
 * bare books and the clock at 20:00 on Sunday, 22 March 2026. Reading is written through `read`
 * and comes back through `computeReadingStats` or the cache.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Book, db, upsertReadingTime } from '../../../db/database'
import { type ReadingRange, readingPeriodRange } from '../readingPeriod'
import { computeReadingStats, hoursFromMorning, readingStatsCache } from '../readingStats'

const MINUTE = 60_000

beforeEach(async () => {
  // Only `Date` is faked, since the in-memory database needs running timers to finish its work.
  // Month 2 is March.
  vi.useFakeTimers({ now: new Date(2026, 2, 22, 20), toFake: ['Date'] })
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.books.bulkAdd([{ id: 1 }, { id: 2 }] as Book[])
})
afterEach(() => void vi.useRealTimers())

// Weeks begin on Monday, so this Sunday closes the week of 16 March and does not open a new one.
test.each<[ReadingRange, number, string, string, string]>([
  ['week', 0, '本周 3/16-3/22', '2026-03-16', '2026-03-22'],
  ['week', 1, '2026年3月第2周 3/9-3/15', '2026-03-09', '2026-03-15'],
  ['week', 12, '2025年12月第4周 12/22-12/28', '2025-12-22', '2025-12-28'],
  ['month', 1, '2026年2月', '2026-02-01', '2026-02-28'],
  ['month', 3, '2025年12月', '2025-12-01', '2025-12-31'],
  ['year', 2, '2024年', '2024-01-01', '2024-12-31'],
  ['all', 0, '每年阅读', '', ''],
])('on a Sunday in March, the %s %d back is %s', (range, offset, title, from, to) => {
  expect(readingPeriodRange(range, offset)).toMatchObject({ title, from, to })
})

function read(bookId: number, dateKey: string, hour: number, deltaMs: number): Promise<void> {
  return upsertReadingTime(bookId, [{ dateKey, hour, deltaMs, isNewSession: true }])
}

test('time counts for its period; books and hours count over all days', async () => {
  // The book was deleted from the shelf, yet its title and cover are still expected among the
  // rows.
  await db.bookShelf.add({
    id: 1,
    title: 'Emma',
    author: '',
    cover: 'data:,',
    addedAt: 0,
    deletedAt: 5,
  })
  await db.books.put({ id: 2, title: 'The tide', source: 'article' } as Book)
  await read(1, '2026-03-16', 7, 40_000)
  await read(2, '2026-03-16', 7, 40_000)
  await read(2, '2026-03-22', 5, 59_000)
  await read(1, '2025-12-31', 23, 10 * MINUTE)

  const week = await computeReadingStats('week', 0)
  // 40 + 40 + 59 seconds make 139,000 ms; over seven days that is 19,857 after rounding. The
  // reading in December lies outside the week.
  expect([week.totalMs, week.dailyAverageMs]).toEqual([139_000, 19_857])
  // Sunday's 59 seconds are under a minute and count as 0 in the bars, though the total above
  // includes them.
  expect(week.dailyBars.map(({ ms }) => ms)).toEqual([80_000, 0, 0, 0, 0, 0, 0])
  // Book 1 has its 40 seconds in March plus ten minutes in December, so the rows reach beyond the
  // week asked for.
  expect(week.bookRows).toEqual([
    { bookId: 1, title: 'Emma', totalMs: 640_000, progress: 0, coverUrl: 'data:,' },
    { bookId: 2, title: 'The tide', totalMs: 99_000, progress: 0, coverUrl: '' },
  ])
  // The list starts at 6 o'clock, so index 1 is 7, index 17 is 23 and index 23 is 5, whose 59
  // seconds again give 0.
  const hours = hoursFromMorning(week.hourlyBars)
  expect([hours[0]!.dateKey, hours[1]!.ms, hours[17]!.ms, hours[23]!.ms]).toEqual([
    '6',
    80_000,
    10 * MINUTE,
    0,
  ])

  const year = await computeReadingStats('year', 1)
  expect([year.dailyBars.length, year.dailyBars.at(-1)]).toEqual([
    12,
    { dateKey: '2025-12', ms: 10 * MINUTE },
  ])
  const all = await computeReadingStats('all', 0)
  expect(all.dailyBars.map(({ dateKey }) => dateKey)).toEqual([
    '2020',
    '2021',
    '2022',
    '2023',
    '2024',
    '2025',
    '2026',
  ])
  // The total is 139,000 + 600,000 ms. From 31 December, the first day read, to 22 March there are
  // 1 + 31 + 28 + 22 = 82 days.
  expect(all.dailyAverageMs).toBe(Math.round(739_000 / 82))
  // October 2025 lies before the first reading and must give 0.
  expect((await computeReadingStats('month', 5)).dailyAverageMs).toBe(0)
})

test('kept figures are made again once more was read or a book was opened further on', async () => {
  await read(1, '2026-03-16', 7, MINUTE)
  const getStats = () => readingStatsCache.getFresh({ timeRange: 'week', offset: 0 })
  const first = await getStats()
  // `toBe` compares identity: with nothing changed, the very same object comes back.
  expect(await getStats()).toBe(first)
  await read(1, '2026-03-16', 7, MINUTE)
  expect((await getStats()).totalMs).toBe(2 * MINUTE)
  // No reading time is added here, so the change of progress alone must renew the figures.
  await db.epubProgress.put({ bookId: 1, percentage: 0.5 } as never)
  expect((await getStats()).bookRows[0]!.progress).toBe(0.5)
})
