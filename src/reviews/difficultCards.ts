import {
  type Card,
  type CardProgress,
  cardWordOf,
  db,
  readCardProgress,
  revlogWatermark,
  SEC_PER_DAY,
} from '../db/database'
import { createKeyedPrefetchCache } from '../platform/prefetch/keyedPrefetchCache'
import { useCachedLiveValue } from '../platform/prefetch/useCachedLiveValue'
import {
  type CardHistories,
  type CardHistory,
  getReviewHistories,
  RECENT_WINDOW_MS,
  readReviewHistories,
} from './cardHistories'
import {
  difficultyScore,
  difficultySeverity,
  intervalDamping,
  lapseWeight,
  NO_RATINGS,
  type RatingCounts,
  ratingTotal,
} from './difficulty'

export interface DifficultCardStat extends RatingCounts {
  cardId: number
  /** The card's word. */
  front: string
  back: string
  templateCss: string
  total: number
  /** From 0 to 100. */
  score: number
  rankScore: number
  /** The share of the last thirty days in the rank. */
  recentWeight: number
  intervalDays: number
  severityLevel: 1 | 2 | 3 | 4
  /** From 0 to 1. */
  againRate: number
  lastReviewAt: number
  contextSentence?: string
}

/** The home, the board and custom review ask for this many, so they share one cached ranking. */
export const DIFFICULT_LIST_SIZE = 200

const DIFFICULT_CACHE_TTL_MS = 600_000
const RECENT_WEIGHT_CAP = 0.6
const FEWEST_RATINGS = 3
const CARDS_AT_ONCE = 500

const cache = createKeyedPrefetchCache({
  name: 'difficultCards',
  keyOf: String,
  stampOf: revlogWatermark,
  load: async (size: number) => rankHistories((await getReviewHistories()).cards, size, Date.now()),
  ttlMs: DIFFICULT_CACHE_TTL_MS,
  maxSlots: Number.POSITIVE_INFINITY,
})

/** The most difficult cards; ranked anew after every review and every ten minutes. */
export const getDifficultCardStats = cache.getFresh

/** The ranking, made anew while it is in view; without `enabled` only what is kept, or null. */
export function useDifficultCards(size = 30, enabled = true): DifficultCardStat[] | null {
  return useCachedLiveValue(cache, size, enabled)
}

/** Reads the whole review log and ranks the cards that the user keeps forgetting. */
export async function rankDifficultCards(
  limit: number,
  now = Date.now(),
): Promise<DifficultCardStat[]> {
  return rankHistories((await readReviewHistories(now)).cards, limit, now)
}

/** All cards are ranked by numbers alone; the texts are read of those that the list shows. */
async function rankHistories(
  histories: CardHistories,
  limit: number,
  now: number,
): Promise<DifficultCardStat[]> {
  const rated = [...histories].filter(([, { ratings }]) => ratingTotal(ratings) >= FEWEST_RATINGS)
  const progress = await readCardProgress(rated.map(([id]) => id))
  const ranked = rated
    .flatMap(([cardId, history]) => {
      const card = progress.get(cardId)
      return card ? [{ cardId, ...rankOf(card, history, now) }] : []
    })
    .sort((a, b) => b.rankScore - a.rankScore || a.cardId - b.cardId)
  const stats: DifficultCardStat[] = []
  for (let start = 0; start < ranked.length && stats.length < limit; start += CARDS_AT_ONCE) {
    const batch = ranked.slice(start, start + CARDS_AT_ONCE)
    const cards = await db.cards.bulkGet(batch.map(({ cardId }) => cardId))
    cards.forEach((card, i) => {
      if (card && cardWordOf(card)) stats.push({ ...textsOf(card), ...batch[i]! })
    })
  }
  return stats.slice(0, limit)
}

function rankOf({ interval, lapses }: CardProgress, history: CardHistory, now: number) {
  const { ratings: all, lastReviewAt } = history
  const recent = { ...NO_RATINGS }
  for (const { rating, reviewAt } of history.recent) {
    if (reviewAt >= now - RECENT_WINDOW_MS) recent[rating] += 1
  }
  const intervalDays = Math.max(0, interval / SEC_PER_DAY)
  const weigh = (counts: RatingCounts) =>
    difficultyScore(counts) * lapseWeight(counts.again, lapses)
  const recentTotal = ratingTotal(recent)
  const recentWeight = Math.min(RECENT_WEIGHT_CAP, recentTotal / 6)
  const blend = (1 - recentWeight) * weigh(all) + (recentTotal && recentWeight * weigh(recent))
  const total = ratingTotal(all)
  const score = difficultyScore(all)
  return {
    ...all,
    total,
    score,
    rankScore: blend * intervalDamping(intervalDays),
    recentWeight,
    intervalDays,
    severityLevel: difficultySeverity(score),
    againRate: all.again / total,
    lastReviewAt,
  }
}

function textsOf(card: Card) {
  const { back, templateCss, contextSentence } = card
  return {
    front: cardWordOf(card),
    back: back ?? '',
    templateCss: templateCss ?? '',
    ...(contextSentence !== undefined && { contextSentence }),
  }
}
