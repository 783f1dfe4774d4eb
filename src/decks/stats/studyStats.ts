import {
  type CardDistribution,
  db,
  getCardDistribution,
  getDailyStats,
  getDeletedStudy,
  getPostponedSetting,
  getRetentionStats,
  parseRedistributedIds,
  type RetentionStats,
  revlogWatermark,
  sumByDay,
} from '../../db/database'
import { createKeyedPrefetchCache } from '../../platform/prefetch/keyedPrefetchCache'
import { getReviewHistories } from '../../reviews/cardHistories'
import { formatDateKeyLabel } from '../../utils/time/dateText'
import { addDays, dateKey, daysBetween, startOfDay, zoneStamp } from '../../utils/time/days'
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
  const [distribution, forecastDays, heatmap, retention, [snapshot]] = await Promise.all([
    getCardDistribution(),
    forecastFrom(now),
    countReviewsByDay(heatmapStart(now), now),
    getRetentionStats(),
    getDailyStats(1),
  ])
  return {
    today: {
      count: retention.today.reviews,
      retention: retention.today.retention * 100,
      studyTime: snapshot?.studyTime ?? 0,
    },
    forecastDays,
    distribution,
    retention,
    heatmap,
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
    zoneStamp(),
  ])
  return JSON.stringify(parts)
}

async function forecastFrom(now: number): Promise<ForecastDay[]> {
  const postponed = parseRedistributedIds(await getPostponedSetting())
  const days = Array.from({ length: FORECAST_DAYS }, async (_, index) => {
    const day = index + 1
    const start = addDays(startOfDay(now), day)
    const due = db.cards.where('nextReviewAt').between(start, addDays(start, 1))
    const ids = await due.primaryKeys()
    const date = new Date(start)
    const key = dateKey(start)
    const weekday = `周${HEATMAP_WEEKDAY_LABELS[date.getDay()]}`
    return {
      day,
      label: ['明天', '后天'][index] ?? `${day}d`,
      count: ids.length,
      redistributedCount: ids.filter((id) => postponed.has(id)).length,
      dateKey: key,
      dateLabel: `${formatDateKeyLabel(key)} · ${weekday}`,
      monthDay: `${date.getMonth() + 1}/${date.getDate()}`,
      weekday,
    }
  })
  return Promise.all(days)
}

/** The Sunday on or before the same date six months ago. */
function heatmapStart(now: number): number {
  const today = new Date(now)
  const date = new Date(today.getFullYear(), today.getMonth() - HEATMAP_MONTHS, today.getDate())
  return addDays(date.getTime(), -date.getDay())
}

async function countReviewsByDay(start: number, now: number): Promise<HeatmapDay[]> {
  const [{ days }, deleted] = await Promise.all([getReviewHistories(), getDeletedStudy()])
  const counts = sumByDay(days.countReviews(), deleted.reviews)
  return Array.from({ length: daysBetween(start, now) + 1 }, (_, index) => {
    const date = dateKey(addDays(start, index))
    return { date, count: counts.get(date) ?? 0 }
  })
}
