import { addDays, dateKey } from '../../utils/time/days'
import { db, type ReadingSession } from '../schema'
import { DEFAULT_FILTERS, getStagedWordsFilteredCount } from '../words/stagedWordFilters'

/** Days whose reading the archive shows one by one, today included. */
const ARCHIVE_DAYS = 7

/** What the user has done with one book. */
export interface BookArchive {
  totalMs: number
  /** Days with reading time. */
  dayCount: number
  sessionCount: number
  avgSessionMs: number
  /** 0 when the book was never read. */
  lastReadAt: number
  lookupCount: number
  wordCount: number
  cardCount: number
  highlightCount: number
  /** Whether the book was read on each of the last days, today at the end. */
  recentDays: boolean[]
  /** The weekdays of those days, 0 for Sunday. */
  recentWeekdays: number[]
  /** The days with reading time, newest first. */
  dailyEntries: Pick<ReadingSession, 'dateKey' | 'totalMs'>[]
  hasAny: boolean
}

export async function getBookArchive(bookId: number, now = Date.now()): Promise<BookArchive> {
  const ofBook = { ...DEFAULT_FILTERS, bookId }
  const [sessions, lookups, wordCount, cardCount, highlightCount] = await Promise.all([
    db.readingSessions.where('bookId').equals(bookId).toArray(),
    db.wordLookups.where('bookId').equals(bookId).toArray(),
    getStagedWordsFilteredCount(ofBook),
    getStagedWordsFilteredCount({ ...ofBook, cardStatus: 'cardified' }),
    db.epubHighlights.where('bookId').equals(bookId).count(),
  ])
  const dailyEntries = sessions
    .filter(({ totalMs }) => totalMs > 0)
    .map(({ dateKey, totalMs }) => ({ dateKey, totalMs }))
    .sort((a, b) => (a.dateKey < b.dateKey ? 1 : -1))
  const totalMs = sumOf(dailyEntries.map((day) => day.totalMs))
  const dayCount = dailyEntries.length
  const sessionCount = sumOf(sessions.map((day) => day.sessions))
  const lookupCount = sumOf(lookups.map(({ count }) => count))
  const recent = Array.from({ length: ARCHIVE_DAYS }, (_, i) => addDays(now, i + 1 - ARCHIVE_DAYS))
  const readDays = new Set(dailyEntries.map((day) => day.dateKey))
  return {
    totalMs,
    dayCount,
    sessionCount,
    avgSessionMs: Math.round(totalMs / (sessionCount || dayCount || 1)),
    lastReadAt: Math.max(0, ...sessions.map(({ lastReadAt }) => lastReadAt)),
    lookupCount,
    wordCount,
    cardCount,
    highlightCount,
    recentDays: recent.map((time) => readDays.has(dateKey(time))),
    recentWeekdays: recent.map((time) => new Date(time).getDay()),
    dailyEntries,
    hasAny: [dayCount, lookupCount, wordCount, highlightCount].some((count) => count > 0),
  }
}

/** A missing or negative count adds nothing. */
function sumOf(counts: number[]): number {
  return counts.reduce((sum, count) => sum + Math.max(0, count || 0), 0)
}
