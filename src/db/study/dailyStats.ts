import { addDays, dateKey, startOfDay } from '../../utils/time/days'
import { readCardProgress } from '../copy/cardCopy'
import { createDatabaseCache } from '../databaseCache'
import { type Card, CardType, db, MATURITY_SECS, type RevlogEntry, SEC_PER_DAY } from '../schema'
import {
  type DailySnapshot,
  readAllDailySnapshots,
  readDailySnapshots,
  writeDailySnapshot,
} from './dailySnapshots'
import { countEach, type DayCounters, NOTHING_DONE } from './dayCounters'
import { getRevlogsInRange } from './reviewLog'

export interface DayRetention {
  reviews: number
  /** From 0 to 1. */
  retention: number
}

const PERIOD_DAYS = { yesterday: 1, week: 7, month: 30, year: 365, allTime: 9999 }
type Period = keyof typeof PERIOD_DAYS

export type RetentionStats = Record<'today' | Period, DayRetention>

/** Periods reach back no further than a gap of this many days without a snapshot. */
const MAX_MISSING_DAYS = 90

export interface CardDistribution {
  newCount: number
  learningCount: number
  relearningCount: number
  youngCount: number
  matureCount: number
  suspendedCount: number
  total: number
}

interface DailyStatsRecord extends Omit<DailySnapshot, 'newCardTime'> {
  date: string
}

/**
 * How many cards were still known at their first review of the day. Only cards that had rested for
 * a day or more can be remembered or forgotten; `cards` are those that count.
 */
export function computeDayRetention(
  logs: readonly RevlogEntry[],
  cards: ReadonlySet<number> | readonly Pick<Card, 'id' | 'type'>[],
): DayRetention {
  const reviewed = cards instanceof Set ? cards : reviewedIds(cards as readonly Card[])
  const firstLogs = new Map<number, RevlogEntry>()
  for (const log of logs) {
    if (log.source === 'article' || !reviewed.has(log.cardId)) continue
    const first = firstLogs.get(log.cardId)
    if (!first || log.reviewAt < first.reviewAt) firstLogs.set(log.cardId, log)
  }
  const rested = [...firstLogs.values()].filter(({ lastInterval }) => lastInterval >= SEC_PER_DAY)
  const kept = rested.filter(({ interval }) => interval >= SEC_PER_DAY)
  return { reviews: rested.length, retention: rested.length ? kept.length / rested.length : 0 }
}

const cache = createDatabaseCache<{
  latest?: { day: string; periods: Record<Period, DayRetention> }
}>(() => ({}))

/** Retention of today and of periods that end yesterday; those are worked out once a day. */
export async function getRetentionStats(): Promise<RetentionStats> {
  const now = Date.now()
  const day = dateKey(now)
  const today = await computeTodaysRetention(now)
  const { contents } = cache
  if (contents.latest?.day !== day) {
    const snapshots = await readAllDailySnapshots()
    const period = (name: Period) => aggregate(snapshots, PERIOD_DAYS[name], now)
    contents.latest = {
      day,
      periods: {
        yesterday: period('yesterday'),
        week: period('week'),
        month: period('month'),
        year: period('year'),
        allTime: period('allTime'),
      },
    }
  }
  return { today, ...contents.latest.periods }
}

/** From the indexes and the copy, since the texts of all cards take seconds to read. */
export async function getCardDistribution(): Promise<CardDistribution> {
  const { New, Learn, Relearn, Review } = CardType
  const [total, suspended, ...idsByType] = await db.transaction('r', db.cards, () =>
    Promise.all([
      db.cards.count(),
      db.cards.where('nextReviewAt').equals(-1).primaryKeys(),
      ...[New, Learn, Relearn, Review].map((type) =>
        db.cards.where('type').equals(type).primaryKeys(),
      ),
    ]),
  )
  const isSuspended = new Set(suspended)
  const active = idsByType.map((ids) => ids.filter((id) => !isSuspended.has(id)))
  const [newCount = 0, learningCount = 0, relearningCount = 0] = active.map((ids) => ids.length)
  const reviewing = active[3]!
  const progress = await readCardProgress(reviewing)
  const mature = reviewing.filter((id) => (progress.get(id)?.interval ?? 0) >= MATURITY_SECS)
  return {
    newCount,
    learningCount,
    relearningCount,
    youngCount: reviewing.length - mature.length,
    matureCount: mature.length,
    suspendedCount: suspended.length,
    total,
  }
}

/** Replaces today's snapshot; the times are in seconds. */
export function saveDailyStats(
  totalLearned: number,
  newLearned: number,
  studyTime = 0,
  newCardTime = 0,
  retention?: number,
  retentionReviews?: number,
): Promise<void> {
  const counters: DayCounters = { totalLearned, newLearned, studyTime, newCardTime }
  return writeDailySnapshot(dateKey(Date.now()), { ...counters, retention, retentionReviews })
}

/** Replaces the day's snapshot, with the retention that the day's ratings come to. */
export async function saveRetentionStatsSnapshot(
  counters: DayCounters,
  // The figures belong to the day on which they were handed over, also when it ends meanwhile.
  now = Date.now(),
): Promise<void> {
  const { reviews, retention } = await computeTodaysRetention(now)
  const snapshot = { ...countEach((counter) => counters[counter]), retention }
  await writeDailySnapshot(dateKey(now), { ...snapshot, retentionReviews: reviews })
}

/** The last `days` days, today first. */
export async function getDailyStats(days: number): Promise<DailyStatsRecord[]> {
  const today = startOfDay(Date.now())
  const dates = Array.from({ length: days }, (_, i) => dateKey(addDays(today, -i)))
  const snapshots = await readDailySnapshots(dates)
  return dates.map((date, i) => {
    const { newCardTime: _, ...figures } = snapshots[i] ?? NOTHING_DONE
    return { date, ...figures }
  })
}

/** A card that had rested for a day was a review, so no card has to be read to tell its type. */
async function computeTodaysRetention(now: number): Promise<DayRetention> {
  const logs = await getRevlogsInRange(startOfDay(now), now)
  return computeDayRetention(logs, new Set(logs.map(({ cardId }) => cardId)))
}

function reviewedIds(cards: readonly Pick<Card, 'id' | 'type'>[]): Set<number> {
  const reviewed = cards.filter(({ type }) => type === CardType.Review || type === CardType.Relearn)
  return new Set(reviewed.map(({ id }) => id))
}

/** The plain mean of the daily retentions, whatever the number of reviews behind each. */
function aggregate(
  snapshots: ReadonlyMap<string, DailySnapshot>,
  days: number,
  now: number,
): DayRetention {
  const today = startOfDay(now)
  let reviews = 0
  let sum = 0
  let count = 0
  let missing = 0
  for (let day = 1; day <= days && missing < MAX_MISSING_DAYS; day++) {
    const snapshot = snapshots.get(dateKey(addDays(today, -day)))
    missing = snapshot ? 0 : missing + 1
    // A day on which the study page was only opened is stored with a retention of 0.
    if (snapshot?.retention === undefined || snapshot.retentionReviews === 0) continue
    reviews += snapshot.retentionReviews ?? 0
    sum += snapshot.retention
    count++
  }
  return { reviews, retention: count ? sum / count : 0 }
}
