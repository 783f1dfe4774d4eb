import { forEachRevlogBatch, type RevlogEntry, revlogWatermark } from '../db/database'
import { createKeyedPrefetchCache } from '../platform/prefetch/keyedPrefetchCache'
import { DAY_MS } from '../utils/time/days'
import { NO_RATINGS, type RatingCounts } from './difficulty'
import { EASE_KEYS } from './reviewHistory'

/** What the streak and the ranking need of one card's reviews. */
export interface CardHistory {
  /** The only field that counts reviews made in daily articles. */
  latest: Pick<RevlogEntry, 'interval' | 'reviewAt'>
  ratings: RatingCounts
  /** The ratings that were within `RECENT_WINDOW_MS` when the log was read. */
  recent: { rating: keyof RatingCounts; reviewAt: number }[]
  lastReviewAt: number
}

export type CardHistories = ReadonlyMap<number, CardHistory>

export const RECENT_WINDOW_MS = 30 * DAY_MS

// Keyed by the watermark, so that no caller joins a scan that began before the last review.
const cache = createKeyedPrefetchCache({
  name: 'cardHistories',
  keyOf: (watermark: string) => watermark,
  load: () => readCardHistories(Date.now()),
  ttlMs: Number.POSITIVE_INFINITY,
  maxSlots: 1,
})

/** Years of reviews take seconds to read, so all callers share one scan until the log changes. */
export async function getCardHistories(): Promise<CardHistories> {
  return cache.getFresh(await revlogWatermark())
}

/** Scans the whole review log; the result is keyed by card id. */
export async function readCardHistories(now: number): Promise<CardHistories> {
  const histories = new Map<number, CardHistory>()
  const add = ({ cardId, ease, interval, reviewAt, source }: RevlogEntry) => {
    const latest = { interval, reviewAt }
    let history = histories.get(cardId)
    if (!history) {
      history = { latest, ratings: { ...NO_RATINGS }, recent: [], lastReviewAt: 0 }
      histories.set(cardId, history)
    }
    if (reviewAt > history.latest.reviewAt) history.latest = latest
    if (source === 'article') return
    history.lastReviewAt = Math.max(history.lastReviewAt, reviewAt)
    const rating = EASE_KEYS[ease]
    if (!rating) return
    history.ratings[rating] += 1
    if (reviewAt >= now - RECENT_WINDOW_MS) history.recent.push({ rating, reviewAt })
  }
  await forEachRevlogBatch((logs) => logs.forEach(add))
  return histories
}
