import { dateKey } from '../../utils/time/days'
import { db } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting } from '../settings'
import { readTodaysSession, saveDailySession } from './dailySession'
import { computeDailyMetrics, type WorkloadMetrics } from './workload'

interface NewCardTarget {
  /** New cards a day as the user wants them; 0 or less leaves the number to `N_daily`. */
  cap: number
  /** New cards that fit the day's time. */
  N_daily: number
}

/** New cards to study today. */
export function dailyTargetOf({ cap, N_daily }: NewCardTarget): number {
  return cap > 0 ? cap : N_daily
}

/** How many more new cards the day allows while so many reviews are still due. */
export async function getNewCardAllowance(dueReviews: number): Promise<number> {
  const [cap, today, metrics] = await Promise.all([
    readSetting(SETTINGS.dailyCap),
    readTodaysSession(),
    computeDailyMetrics(),
  ])
  const N_daily = today?.N_daily || countFittingNewCards(metrics, dueReviews)
  return Math.max(0, dailyTargetOf({ cap, N_daily }) - (today?.newLearned ?? 0))
}

/**
 * The number of new cards that fit the day's time. The day's first number stands: worked out from
 * the reviews that are left, it would grow with every one of them, and no day would ever be done.
 */
export function settleDailyNumber(metrics: WorkloadMetrics, dueReviews: number): Promise<number> {
  return db.transaction('rw', db.settings, async () => {
    const settled = (await readTodaysSession())?.N_daily
    if (settled) return settled
    const N_daily = countFittingNewCards(metrics, dueReviews)
    const sessionDate = dateKey(Date.now())
    await saveDailySession({ N_daily, T_target: metrics.T_target, sessionDate })
    return N_daily
  })
}

function countFittingNewCards(metrics: WorkloadMetrics, dueReviews: number): number {
  const { T_target, secondsPerNewCard, secondsPerReview } = metrics
  const timeLeft = Math.max(0, T_target - dueReviews * secondsPerReview)
  return Math.max(1, Math.round(timeLeft / secondsPerNewCard))
}
