/*
 * Derives a comfortable review load, a study time target and the seconds spent per card from the
 * daily snapshots before today. The load and the seconds per card draw on the whole window, the
 * target on its latest week only. Days without a snapshot are skipped rather than counted as zero,
 * and bounds or defaults stand in where there is little or no data.
 */
import { clamp } from '../../utils/clamp'
import { addDays, dateKey, startOfDay } from '../../utils/time/days'
import { readDailySnapshots } from './dailySnapshots'

/** What the last 30 days say about the user's pace. */
export interface WorkloadMetrics {
  /** Reviews that the user comfortably does in a day. */
  L_comfort: number
  /** Seconds of study to aim for. */
  T_target: number
  secondsPerNewCard: number
  secondsPerReview: number
}

const WINDOW_DAYS = 30
const WEIGHTED_DAYS = 7
const MIN_COMFORT = 20
const MIN_TARGET_SECS = 1800
const MAX_TARGET_SECS = 7200
const DEFAULT_NEW_CARD_SECS = 20
const DEFAULT_REVIEW_SECS = 5

export async function computeDailyMetrics(): Promise<WorkloadMetrics> {
  const today = startOfDay(Date.now())
  // Yesterday comes first; today is not over yet and says nothing.
  const dayKeys = Array.from({ length: WINDOW_DAYS }, (_, i) => dateKey(addDays(today, -1 - i)))
  const days = await readDailySnapshots(dayKeys)
  const studied = days.filter((day) => day !== undefined)

  const loads = studied.map((day) => day.totalLearned).sort((a, b) => a - b)
  // The 80th percentile by nearest rank: of 10 sorted loads, index 7 is taken, the eighth
  // smallest. Without loads the index is 0, which finds nothing and gives 0.
  const usualLoad = loads[Math.ceil(Math.max(1, loads.length * 0.8)) - 1] ?? 0

  let weights = 0
  let weightedTime = 0
  days.slice(0, WEIGHTED_DAYS).forEach((day, i) => {
    if (!day) return
    // Yesterday weighs 7, the day before 6, and so on down to 1. With 3600 seconds yesterday and
    // 1800 the day before, the mean is 36000 / 13, about 2769.
    weights += WEIGHTED_DAYS - i
    weightedTime += day.studyTime * (WEIGHTED_DAYS - i)
  })
  const usualTime = weights ? Math.round(weightedTime / weights) : 0

  let newCards = 0
  let newCardTime = 0
  let reviews = 0
  let reviewTime = 0
  for (const day of studied) {
    newCards += day.newLearned
    newCardTime += day.newCardTime
    reviews += Math.max(0, day.totalLearned - day.newLearned)
    reviewTime += Math.max(0, day.studyTime - day.newCardTime)
  }

  return {
    L_comfort: Math.max(MIN_COMFORT, usualLoad),
    T_target: clamp(usualTime, MIN_TARGET_SECS, MAX_TARGET_SECS),
    secondsPerNewCard: secondsPerCard(newCardTime, newCards, DEFAULT_NEW_CARD_SECS),
    secondsPerReview: secondsPerCard(reviewTime, reviews, DEFAULT_REVIEW_SECS),
  }
}

function secondsPerCard(seconds: number, cards: number, unknown: number): number {
  return seconds > 0 && cards > 0 ? Math.max(1, Math.round(seconds / cards)) : unknown
}
