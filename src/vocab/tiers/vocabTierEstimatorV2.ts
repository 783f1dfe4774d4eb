import { pickOne, type Random } from '../random'
import {
  type EstimatorOptions,
  estimateFromBoundary,
  midpointProgress,
  simulateInterval,
  smoothedRate,
  type TierSizeEstimate,
} from './sizeEstimate'
import {
  countHits,
  firstTierBelow,
  groupAnswersByTier,
  meanTierScore,
  type TierAnswers,
} from './tierAnswers'
import type { TierIndex } from './tierIndex'

interface Options extends EstimatorOptions {
  /** "hybrid" judges the basic tier by its mean score. */
  boundaryMode?: 'hybrid'
  progressMode?: 'midpoint'
}

const RESAMPLES = 120

/**
 * The estimator of the vocabulary test. For finding the boundary a vaguely familiar word counts as
 * known; for the progress inside the boundary tier it counts only a quarter.
 */
export function estimateTierSizeV2(
  index: TierIndex,
  answers: TierAnswers,
  { boundaryRateThreshold = 0.75, boundaryMode, progressMode, unknownTierRate }: Options = {},
): TierSizeEstimate {
  const tiers = groupAnswersByTier(index, answers)
  const rates = tiers.map((given, tier) => {
    if (boundaryMode === 'hybrid' && tier === 0) return meanTierScore(given)
    return given.length > 0 ? countHits(given) / given.length : undefined
  })
  const boundary = firstTierBelow(rates, boundaryRateThreshold)
  const given = tiers[boundary]!
  const midpoint = progressMode === 'midpoint' ? midpointProgress(given) : undefined
  const progress = midpoint ?? smoothedRate(given)
  return estimateFromBoundary(index, tiers, boundary, progress, unknownTierRate)
}

/** The 95 % interval of the size, from resampling the answers within each tier. */
export function tierSizeIntervalV2(
  index: TierIndex,
  answers: TierAnswers,
  { random = Math.random, ...options }: Options & { random?: Random } = {},
): [number, number] {
  const tiers = groupAnswersByTier(index, answers)
  const resample = () => tiers.flatMap((given) => given.map(() => pickOne(given, random)))
  return simulateInterval(
    RESAMPLES,
    () => new Map(resample().map(({ word, level }) => [word, level])),
    (resampled) => estimateTierSizeV2(index, resampled, options).estimateSize,
  )
}
