/*
 * Estimates vocabulary size from lab answers by finding the first tier where too few words are
 * familiar. Real answers are grouped by tier, the boundary is found from the hit rates, and the
 * size is the sum of each tier's word count times its rate. The interval repeats that whole
 * calculation on resampled answers. Pseudowords are only counted and don't change the size.
 */
import { sum } from '../vocab/numbers'
import { pickOne, type Random } from '../vocab/random'
import {
  AnswerLevel,
  countHits,
  estimateFromBoundary,
  firstTierBelow,
  groupAnswersByTier,
  quantile,
  smoothedRate,
  type TierAnswer,
  type TierIndex,
  type TierSizeEstimate,
} from '../vocab/vocabTierEstimator'

interface AnsweredItem {
  word: string
  isPseudoword: boolean
  level: number
}

export interface RobustEstimate {
  estimateSize: number
  ci95: [number, number]
  raw: TierSizeEstimate
  pseudowordRatio: number
  pseudowordHits: number
  pseudowordPresented: number
  totalAnswered: number
}

const BOUNDARY_HIT_RATE = 0.7
const RESAMPLES = 120

/** Finds the boundary by the share of words that are at least vaguely familiar, not by their score. */
export function estimateRobustBoundary(
  index: TierIndex,
  items: AnsweredItem[],
  random: Random = Math.random,
): RobustEstimate {
  const real = items.filter(({ isPseudoword }) => !isPseudoword)
  const pseudowords = items.filter(({ isPseudoword }) => isPseudoword)
  // Stricter than for real words: a vague answer is no hit here. The levels 3, 2, 1, 1 give one
  // hit and a ratio of 0.25; with no pseudowords the ratio is 0.
  const hits = pseudowords.filter(({ level }) => level === AnswerLevel.Known).length
  // The map holds one answer a word, so the last one counts if a word comes up twice.
  const tiers = groupAnswersByTier(index, new Map(real.map(({ word, level }) => [word, level])))
  const raw = estimateFromTiers(index, tiers)
  return {
    estimateSize: raw.estimateSize,
    ci95: resampledInterval(index, tiers, random),
    raw,
    pseudowordRatio: hits / (pseudowords.length || 1),
    pseudowordHits: hits,
    pseudowordPresented: pseudowords.length,
    totalAnswered: items.length,
  }
}

function estimateFromTiers(index: TierIndex, tiers: TierAnswer[][]): TierSizeEstimate {
  // An unasked tier has no rate instead of 0 / 0, and so can't be taken for a tier that was
  // failed.
  const hitRates = tiers.map((given) =>
    given.length ? countHits(given) / given.length : undefined,
  )
  // A rate equal to the limit passes: 7 hits of 10 go on to the next tier, 2 of 3 stop here.
  const boundary = firstTierBelow(hitRates, BOUNDARY_HIT_RATE)
  const progress = smoothedRate(tiers[boundary]!)
  const estimate = estimateFromBoundary(index, tiers, boundary, progress)
  // The app's estimators split the last tier into segments; this one treats it like any other.
  const effectiveRates = estimate.effectiveRates.with(boundary, progress)
  // Summed again because the boundary's rate may have been replaced. With 100 words in each of
  // eight tiers and the rates 1, 0.25 and six times 0.03, the size is 143.
  const estimateSize = sum(effectiveRates.map((rate, tier) => rate * index.counts[tier]!))
  return { ...estimate, estimateSize, effectiveRates, beyondSegmentRates: null }
}

/** A word that is drawn twice counts twice. */
function resampledInterval(
  index: TierIndex,
  tiers: TierAnswer[][],
  random: Random,
): [number, number] {
  const sizes = Array.from({ length: RESAMPLES }, () => {
    // Drawn with replacement within a tier, so each tier keeps its number of answers and an
    // unasked one stays empty. The boundary is then found anew and may move.
    const resampled = tiers.map((given) => given.map(() => pickOne(given, random)))
    return estimateFromTiers(index, resampled).estimateSize
  }).sort((a, b) => a - b)
  return [quantile(sizes, 0.025), quantile(sizes, 0.975)]
}
