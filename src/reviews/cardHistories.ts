import {
  type CopiedReview,
  forEachReviewBatch,
  LearnedCardCounter,
  revlogWatermark,
} from '../db/database'
import { createKeyedPrefetchCache } from '../platform/prefetch/keyedPrefetchCache'
import { DAY_MS } from '../utils/time/days'
import { NO_RATINGS, type RatingCounts } from './difficulty'
import { EASE_KEYS } from './reviewHistory'

/** What the ranking needs of one card's reviews; those made in daily articles don't count. */
export interface CardHistory {
  ratings: RatingCounts
  /** The ratings that were within `RECENT_WINDOW_MS` when the log was read. */
  recent: { rating: keyof RatingCounts; reviewAt: number }[]
  lastReviewAt: number
}

export type CardHistories = ReadonlyMap<number, CardHistory>

/** What one scan of the review log tells. */
interface ReviewHistories {
  cards: CardHistories
  /** How many cards were learned on each day, by day key, through daily articles too. */
  learnedByDay: ReadonlyMap<string, number>
}

export const RECENT_WINDOW_MS = 30 * DAY_MS

// Keyed by the watermark, so that no caller joins a scan that began before the last review.
const cache = createKeyedPrefetchCache({
  name: 'cardHistories',
  keyOf: (watermark: string) => watermark,
  load: () => readReviewHistories(Date.now()),
  ttlMs: Number.POSITIVE_INFINITY,
  maxSlots: 1,
})

/** Years of reviews take seconds to read, so all callers share one scan until the log changes. */
export async function getReviewHistories(): Promise<ReviewHistories> {
  return cache.getFresh(await revlogWatermark())
}

/** Scans the whole review log. */
export async function readReviewHistories(now: number): Promise<ReviewHistories> {
  const cards = new Map<number, CardHistory>()
  const learned = new LearnedCardCounter()
  const add = (log: CopiedReview) => {
    learned.add(log)
    if (log.isArticle) return
    const { cardId, ease, reviewAt } = log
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
  await forEachReviewBatch((logs) => logs.forEach(add))
  return { cards, learnedByDay: learned.countByDay() }
}
