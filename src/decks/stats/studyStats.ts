import {
  buildRedistributedByDay,
  type Card,
  type CardDistribution,
  computeDistribution,
  db,
  getDailyStats,
  getPostponedSetting,
  getRetentionStats,
  getRevlogsInRange,
  type RetentionStats,
  type RevlogEntry,
  revlogWatermark,
} from '../../db/database'
import { createKeyedPrefetchCache } from '../../platform/prefetch/keyedPrefetchCache'
import { formatDateKeyLabel } from '../../utils/time/dateText'
import { addDays, dateKey, daysBetween } from '../../utils/time/days'
import { HEATMAP_WEEKDAY_LABELS, type HeatmapDay } from './heatmap'

/** Everything the statistics screen shows. Reviews made in daily articles don't count. */
interface StudyStats {
  /** `retention` in percent, `studyTime` in seconds. */
  today: { count: number; retention: number; studyTime: number }
  /** The next thirty days, from tomorrow on. */
  forecastDays: ForecastDay[]
  distribution: CardDistribution
  retention: RetentionStats
  /** Every day of about six months, from a Sunday to today. */
  heatmap: HeatmapDay[]
}

export interface ForecastDay {
  /** 1 is tomorrow. */
  day: number
  label: string
  count: number
  /** Of those, the cards moved here because too many were overdue. */
  redistributedCount: number
  dateKey: string
  /** Such as "3月5日 · 周二". */
  dateLabel: string
  /** Such as "3/5". */
  monthDay: string
  weekday: string
}

const FORECAST_DAYS = 30
const HEATMAP_MONTHS = 6

export const studyStatsCache = createKeyedPrefetchCache<undefined, StudyStats>({
  name: 'studyStats',
  keyOf: () => 'all',
  stampOf: studyStatsStamp,
  load: () => loadStudyStats(),
})

export async function loadStudyStats(): Promise<StudyStats> {
  const now = Date.now()
  const start = heatmapStart(now)
  const [cards, logs, retention, [snapshot], postponed] = await Promise.all([
    db.cards.toArray(),
    getRevlogsInRange(start, now),
    getRetentionStats(),
    getDailyStats(1),
    getPostponedSetting(),
  ])
  return {
    today: {
      count: retention.today.reviews,
      retention: retention.today.retention * 100,
      studyTime: snapshot?.studyTime ?? 0,
    },
    forecastDays: forecastOf(cards, postponed, now),
    distribution: computeDistribution(cards),
    retention,
    heatmap: countReviewsByDay(logs, start, now),
  }
}

/** A few cheap reads that differ whenever the statistics would. */
async function studyStatsStamp(): Promise<string> {
  const parts = await Promise.all([
    db.cards.count(),
    db.cards.orderBy('id').lastKey(),
    db.cards.where('nextReviewAt').equals(-1).count(),
    revlogWatermark(),
    // Today's snapshot, with its day key.
    getDailyStats(1),
    // Spreading overdue cards moves them without a review.
    getPostponedSetting(),
  ])
  return JSON.stringify(parts)
}

function forecastOf(cards: readonly Card[], postponed: string | null, now: number): ForecastDay[] {
  const counts = new Map<number, number>()
  for (const { nextReviewAt } of cards) {
    if (nextReviewAt <= now) continue
    const day = daysBetween(now, nextReviewAt)
    counts.set(day, (counts.get(day) ?? 0) + 1)
  }
  const redistributed = buildRedistributedByDay(cards, postponed, now)
  return Array.from({ length: FORECAST_DAYS }, (_, index) => {
    const day = index + 1
    const date = new Date(addDays(now, day))
    const key = dateKey(date.getTime())
    const weekday = `周${HEATMAP_WEEKDAY_LABELS[date.getDay()]}`
    return {
      day,
      label: ['明天', '后天'][index] ?? `${day}d`,
      count: counts.get(day) ?? 0,
      redistributedCount: redistributed.get(day)?.size ?? 0,
      dateKey: key,
      dateLabel: `${formatDateKeyLabel(key)} · ${weekday}`,
      monthDay: `${date.getMonth() + 1}/${date.getDate()}`,
      weekday,
    }
  })
}

/** The Sunday on or before the same date six months ago. */
function heatmapStart(now: number): number {
  const today = new Date(now)
  const date = new Date(today.getFullYear(), today.getMonth() - HEATMAP_MONTHS, today.getDate())
  return addDays(date.getTime(), -date.getDay())
}

/** `logs` are in the order of their times, so no log needs a date of its own. */
function countReviewsByDay(logs: readonly RevlogEntry[], start: number, now: number): HeatmapDay[] {
  let next = 0
  return Array.from({ length: daysBetween(start, now) + 1 }, (_, index) => {
    const end = addDays(start, index + 1)
    let count = 0
    for (; next < logs.length && logs[next]!.reviewAt < end; next++) {
      if (logs[next]!.source !== 'article') count++
    }
    return { date: dateKey(addDays(start, index)), count }
  })
}
