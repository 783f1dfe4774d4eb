import {
  dayRange,
  db,
  getAllShelfEntries,
  getReadingDataVersion,
  type ReadingSession,
} from '../../db/database'
import { createKeyedPrefetchCache } from '../../platform/prefetch/keyedPrefetchCache'
import { useCachedLiveValue } from '../../platform/prefetch/useCachedLiveValue'
import { addDays, dateKey, daysBetween } from '../../utils/time/days'
import { MINUTE_MS } from '../../utils/time/readingTime'
import { type ReadingPeriod, type ReadingRange, readingPeriodRange } from './readingPeriod'

/** Reading time of a day, month, year or hour of the day; less than a minute counts as none. */
export interface StatsBar {
  /** Such as "2024-03-05", "2024-03", "2024" or "7". */
  dateKey: string
  ms: number
}

export interface ReadingBookRow {
  bookId: number
  title: string
  /** Over all days, not only those of the period. */
  totalMs: number
  /** From 0 to 1. */
  progress: number
  coverUrl: string
}

export interface ReadingStats {
  timeRange: ReadingRange
  offset: number
  periodTitle: string
  isCurrent: boolean
  totalMs: number
  dailyAverageMs: number
  dailyBars: StatsBar[]
  /** The longest read first. */
  bookRows: ReadingBookRow[]
  /** One for each hour of the day from midnight on, over all days. */
  hourlyBars: StatsBar[]
  /** Both count the period's session rows, of which there is one per book and day. */
  activeDays: number
  sessionCount: number
}

type StatsPeriod = Pick<ReadingStats, 'timeRange' | 'offset'>

const YEARS_SHOWN = 7

/** The chart of the hours begins in the morning. */
const HOUR_CHART_START = 6

/** The figures of the periods looked at last; kept while no reading, place or book has changed. */
export const readingStatsCache = createKeyedPrefetchCache({
  name: 'readingStats',
  keyOf: ({ timeRange, offset }: StatsPeriod) => `${timeRange}:${offset}`,
  stampOf: readingStatsStamp,
  load: ({ timeRange, offset }) => computeReadingStats(timeRange, offset),
  ttlMs: 60_000,
  maxSlots: 3,
})

/** @public */
export function getReadingStats(timeRange: ReadingRange, offset: number): Promise<ReadingStats> {
  return readingStatsCache.getFresh({ timeRange, offset })
}

/** What is kept of a period, or null. */
function peekReadingStats(timeRange: ReadingRange, offset: number): ReadingStats | null {
  return readingStatsCache.peek({ timeRange, offset })
}

/** Loads the figures ahead of use; never fails. */
export function prefetchReadingStats(timeRange: ReadingRange, offset: number): Promise<void> {
  return readingStatsCache.prefetch({ timeRange, offset })
}

/** The figures of a period; those of the period before stay only until something is known. */
export function useReadingStats(timeRange: ReadingRange, offset: number): ReadingStats | null {
  const latest = useCachedLiveValue(readingStatsCache, { timeRange, offset })
  const isAsked = latest?.timeRange === timeRange && latest.offset === offset
  return isAsked ? latest : (peekReadingStats(timeRange, offset) ?? latest)
}

/** The hours in the order of their chart. */
export function hoursFromMorning(hourlyBars: StatsBar[]): StatsBar[] {
  return [...hourlyBars.slice(HOUR_CHART_START), ...hourlyBars.slice(0, HOUR_CHART_START)]
}

export async function computeReadingStats(
  timeRange: ReadingRange,
  offset: number,
): Promise<ReadingStats> {
  const period = readingPeriodRange(timeRange, offset)
  const [sessions, hours] = await Promise.all([
    db.readingSessions.filter(({ totalMs }) => totalMs > 0).toArray(),
    db.readingHourly.toArray(),
  ])
  const counted = sessions.filter(
    ({ dateKey }) => timeRange === 'all' || (dateKey >= period.from && dateKey <= period.to),
  )
  const totalMs = counted.reduce((sum, session) => sum + session.totalMs, 0)
  const days = daysOf(period, counted)
  const hourTimes = timesBy(hours, ({ hour }) => String(hour))
  return {
    timeRange,
    offset,
    periodTitle: period.title,
    isCurrent: period.isCurrent,
    totalMs,
    dailyAverageMs: days > 0 ? Math.round(totalMs / days) : 0,
    dailyBars: dailyBars(timeRange, period, counted),
    bookRows: await bookRows(sessions),
    hourlyBars: Array.from({ length: 24 }, (_, hour) => barOf(String(hour), hourTimes)),
    activeDays: counted.length,
    sessionCount: counted.length,
  }
}

function dailyBars(
  timeRange: ReadingRange,
  period: ReadingPeriod,
  sessions: ReadingSession[],
): StatsBar[] {
  const keys = barKeys(timeRange, period)
  const times = timesBy(sessions, ({ dateKey }) => dateKey.slice(0, keys[0]!.length))
  return keys.map((key) => barOf(key, times))
}

function barKeys(timeRange: ReadingRange, { from, to }: ReadingPeriod): string[] {
  if (timeRange === 'all') {
    const firstYear = new Date().getFullYear() - YEARS_SHOWN + 1
    return Array.from({ length: YEARS_SHOWN }, (_, index) => String(firstYear + index))
  }
  if (timeRange === 'year') {
    const year = from.slice(0, 4)
    return Array.from({ length: 12 }, (_, i) => `${year}-${String(i + 1).padStart(2, '0')}`)
  }
  const { start } = dayRange(from)
  const days = daysBetween(start, dayRange(to).start) + 1
  return Array.from({ length: days }, (_, index) => dateKey(addDays(start, index)))
}

/** Days of the whole period; without an end it runs from the first reading until today. */
function daysOf({ from, to }: ReadingPeriod, sessions: ReadingSession[]): number {
  const firstDay = from || sessions.map(({ dateKey }) => dateKey).sort()[0]
  if (!firstDay) return 0
  const end = to ? dayRange(to).start : Date.now()
  return Math.max(1, daysBetween(dayRange(firstDay).start, end) + 1)
}

async function bookRows(sessions: ReadingSession[]): Promise<ReadingBookRow[]> {
  const [shelf, places] = await Promise.all([getAllShelfEntries(), db.epubProgress.toArray()])
  const books = new Map(shelf.map((book) => [book.id, book]))
  const progress = new Map(places.map(({ bookId, percentage }) => [bookId, percentage]))
  const times = timesBy(sessions, ({ bookId }) => bookId)
  // Articles are books without a place on the shelf.
  const others = await db.books.bulkGet([...times.keys()].filter((id) => !books.has(id)))
  const otherTitles = new Map(others.map((book) => [book?.id, book?.title]))
  return [...times]
    .map(([bookId, totalMs]) => ({
      bookId,
      title: books.get(bookId)?.title ?? otherTitles.get(bookId) ?? `Book ${bookId}`,
      totalMs,
      progress: progress.get(bookId) ?? 0,
      coverUrl: books.get(bookId)?.cover ?? '',
    }))
    .sort((a, b) => b.totalMs - a.totalMs)
}

/** Differs as soon as the figures may have changed. */
async function readingStatsStamp(): Promise<string> {
  const [places, ...sizes] = await Promise.all([
    db.epubProgress.toArray(),
    ...[db.readingSessions, db.readingHourly, db.bookShelf].flatMap((table) => [
      table.count(),
      table.toCollection().lastKey(),
    ]),
  ])
  const progress = places.map(({ bookId, percentage }) => `${bookId}:${percentage}`)
  return [dateKey(Date.now()), getReadingDataVersion(), progress, ...sizes].join('|')
}

function timesBy<Row extends { totalMs: number }, Key>(
  rows: Row[],
  keyOf: (row: Row) => Key,
): Map<Key, number> {
  const times = new Map<Key, number>()
  for (const row of rows) {
    const key = keyOf(row)
    times.set(key, (times.get(key) ?? 0) + (row.totalMs || 0))
  }
  return times
}

function barOf(key: string, times: ReadonlyMap<string, number>): StatsBar {
  return { dateKey: key, ms: dropUnderMinute(times.get(key) ?? 0) }
}

function dropUnderMinute(ms: number): number {
  return ms < MINUTE_MS ? 0 : ms
}
