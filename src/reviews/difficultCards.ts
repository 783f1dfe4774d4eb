import {
  type Card,
  type CardProgress,
  cardWordOf,
  db,
  isSuspended,
  readCardProgress,
  readReviewLog,
  revlogWatermark,
  SEC_PER_DAY,
} from '../db/database'
import { createDatabaseCache } from '../db/databaseCache'
import { onBackupRestored } from '../db/restoreEvent'
import { createKeyedPrefetchCache } from '../platform/prefetch/keyedPrefetchCache'
import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { readCachedJson, removeCachedJson, writeCachedJson } from '../utils/network/cachedJson'
import {
  type CardHistory,
  getReviewHistories,
  RECENT_WINDOW_MS,
  type ReviewHistories,
  scanReviews,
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

interface RankedCard extends RatingCounts {
  cardId: number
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
}

export interface DifficultCardStat extends RankedCard {
  /** The card's word. */
  front: string
  back: string
  templateCss: string
  contextSentence?: string
}

/** The home, the board and custom review ask for this many, so they share one cached ranking. */
export const DIFFICULT_LIST_SIZE = 200

const DIFFICULT_CACHE_TTL_MS = 600_000
const RECENT_WEIGHT_CAP = 0.6
const FEWEST_RATINGS = 3

const ranking = createKeyedPrefetchCache({
  name: 'difficultCards',
  keyOf: () => 'all',
  stampOf: revlogWatermark,
  load: async (_: undefined) => {
    const ranked = await rankHistories(await getReviewHistories(), Date.now())
    // With few ratings every card ranks high, also one that was never hard to recall.
    return ranked.filter(({ again, hard }) => again + hard > 0)
  },
  ttlMs: DIFFICULT_CACHE_TTL_MS,
})

/** The last lists by their size, so that a screen has something to show at once. */
const lists = createDatabaseCache(() => new Map<number, DifficultCardStat[]>())

/**
 * The cards that the user has had trouble with, the worst first. They are ranked anew after every
 * review and every ten minutes; their texts are always current.
 */
export async function getDifficultCardStats(size: number): Promise<DifficultCardStat[]> {
  const { contents } = lists
  const ranked = await ranking.getFresh(undefined)
  const stats = await listCards(ranked, size)
  contents.set(size, stats)
  // Not after a restore that came meanwhile.
  if (contents === lists.contents) {
    const hardest = ranked.find(({ cardId }) => cardId === stats[0]?.cardId)
    writeCachedJson(HARDEST_KEY, hardest ?? null)
  }
  return stats
}

/** The list, made anew while it is in view; null until it is known. */
export function useDifficultCards(size: number): DifficultCardStat[] | null {
  const query = () => getDifficultCardStats(size)
  return useLiveStoreQuery(query, [size], lists.contents.get(size) ?? null)
}

/**
 * The card at the top of the list: null without one, undefined until it is known. A screen that still
 * starts is not `settled`: it gets the card of the last start, and the list is made later.
 */
export function useHardestCard(enabled: boolean, settled: boolean) {
  return useLiveStoreQuery(
    async () => {
      if (!enabled || !settled) {
        const list = lists.contents.get(DIFFICULT_LIST_SIZE)
        if (list) return list[0] ?? null
        const last = await readLastHardest()
        if (last || !enabled) return last
      }
      return (await getDifficultCardStats(DIFFICULT_LIST_SIZE))[0] ?? null
    },
    [enabled, settled],
    undefined,
  )
}

const HARDEST_KEY = 'nuvik_cache_hardestCard'
onBackupRestored(() => removeCachedJson(HARDEST_KEY))

async function readLastHardest(): Promise<DifficultCardStat | undefined> {
  const ranked = readCachedJson(HARDEST_KEY) as RankedCard | null
  return ranked ? (await listCards([ranked], 1))[0] : undefined
}

/** Reads the whole review log and ranks the cards that the user keeps forgetting. */
export async function rankDifficultCards(
  limit: number,
  now = Date.now(),
): Promise<DifficultCardStat[]> {
  const histories = await scanReviews(await readReviewLog(), now)
  return listCards(await rankHistories(histories, now), limit)
}

/** All cards, ranked by numbers alone. */
async function rankHistories({ log, cards }: ReviewHistories, now: number): Promise<RankedCard[]> {
  const rated = [...cards].filter(([, { ratings }]) => ratingTotal(ratings) >= FEWEST_RATINGS)
  const progress = await readCardProgress(
    rated.map(([id]) => id),
    log,
  )
  return rated
    .flatMap(([cardId, history]) => {
      const card = progress.get(cardId)
      return card ? [{ cardId, ...rankOf(card, history, now) }] : []
    })
    .sort((a, b) => b.rankScore - a.rankScore || a.cardId - b.cardId)
}

/** The first cards of the ranking, without those that the user has put away. */
async function listCards(ranked: readonly RankedCard[], limit: number) {
  const stats: DifficultCardStat[] = []
  for (let start = 0; start < ranked.length && stats.length < limit; start += limit) {
    const batch = ranked.slice(start, start + limit)
    const cards = await db.cards.bulkGet(batch.map(({ cardId }) => cardId))
    cards.forEach((card, i) => {
      if (!card || isSuspended(card) || !cardWordOf(card)) return
      stats.push({ ...textsOf(card), ...batch[i]! })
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
