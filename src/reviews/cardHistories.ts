import {
  type CopiedReview,
  type DayCounts,
  ReviewDayCounter,
  type ReviewLog,
  readReviewLog,
  revlogWatermark,
} from '../db/database'
import { onBackupRestored } from '../db/restoreEvent'
import { createKeyedPrefetchCache } from '../platform/prefetch/keyedPrefetchCache'
import { readCachedJson, removeCachedJson, writeCachedJson } from '../utils/network/cachedJson'
import { DAY_MS, zoneStamp } from '../utils/time/days'
import { NO_RATINGS, type RatingCounts } from './difficulty'
import { EASE_KEYS } from './reviewHistory'

/** What the ranking needs of one card's reviews; those made in daily articles don't count. */
export interface CardHistory {
  ratings: RatingCounts
  /** The ratings that were within `RECENT_WINDOW_MS` when the log was read. */
  recent: { rating: keyof RatingCounts; reviewAt: number }[]
  lastReviewAt: number
}

/** What one scan of the review log tells. */
export interface ReviewHistories {
  log: ReviewLog
  cards: ReadonlyMap<number, CardHistory>
  days: ReviewDayCounter
}

export const RECENT_WINDOW_MS = 30 * DAY_MS

const cache = createKeyedPrefetchCache({
  name: 'cardHistories',
  keyOf: ({ stamp }: ReviewLog) => `${stamp}:${zoneStamp()}`,
  load: (log) => scanReviews(log, Date.now()),
  ttlMs: Number.POSITIVE_INFINITY,
  maxSlots: 1,
})

/** All callers share one scan until the log changes. */
export async function getReviewHistories(): Promise<ReviewHistories> {
  return cache.getFresh(await readReviewLog())
}

const LEARNED_KEY = 'nuvik_cache_learnedByDay'
onBackupRestored(() => removeCachedJson(LEARNED_KEY))

/** How many cards were learned on each day. At a start without new reviews the log isn't read. */
export async function countLearnedByDay(): Promise<DayCounts> {
  const stampOf = (log: string) => `${log}:${zoneStamp()}`
  const stored = Object(readCachedJson(LEARNED_KEY))
  if (stored.stamp === stampOf(await revlogWatermark())) {
    return new Map(Object.entries<number>(stored.counts))
  }
  const { log, days } = await getReviewHistories()
  const counts = days.countLearned()
  writeCachedJson(LEARNED_KEY, { stamp: stampOf(log.stamp), counts: Object.fromEntries(counts) })
  return counts
}

export async function scanReviews(log: ReviewLog, now: number): Promise<ReviewHistories> {
  const cards = new Map<number, CardHistory>()
  const days = new ReviewDayCounter()
  const add = (review: CopiedReview) => {
    days.add(review)
    if (review.isArticle) return
    const { cardId, ease, reviewAt } = review
    let history = cards.get(cardId)
    if (!history) {
      history = { ratings: { ...NO_RATINGS }, recent: [], lastReviewAt: 0 }
      cards.set(cardId, history)
    }
    history.lastReviewAt = Math.max(history.lastReviewAt, reviewAt)
    const rating = EASE_KEYS[ease]
    if (!rating) return
    history.ratings[rating] += 1
    if (reviewAt >= now - RECENT_WINDOW_MS) history.recent.push({ rating, reviewAt })
  }
  await log.forEachBatch((reviews) => reviews.forEach(add))
  return { log, cards, days }
}
