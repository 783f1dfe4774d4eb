/** The first estimator, by mean scores. Only the lab still uses it, to compare others with. */

import { drawBeta, type Random } from '../random'
import {
  type EstimatorOptions,
  estimateFromBoundary,
  midpointProgress,
  simulateInterval,
  smoothedRate,
  type TierSizeEstimate,
} from './sizeEstimate'
import {
  AnswerLevel,
  findBoundaryTier,
  groupAnswersByTier,
  scoreSum,
  type TierAnswer,
  type TierAnswers,
} from './tierAnswers'
import type { TierIndex } from './tierIndex'

interface IntervalOptions extends EstimatorOptions {
  samples?: number
  random?: Random
}

/**
 * Takes the tiers below the boundary as known, and the boundary tier up to the midpoint between
 * familiar and unfamiliar words, or by its smoothed rate when they overlap or one kind is missing.
 */
export function estimateTierSize(
  index: TierIndex,
  answers: TierAnswers,
  { boundaryRateThreshold, unknownTierRate }: EstimatorOptions = {},
): TierSizeEstimate {
  const tiers = groupAnswersByTier(index, answers)
  const boundary = findBoundaryTier(index, answers, boundaryRateThreshold)
  const given = tiers[boundary]!
  // Only the last tier can be the boundary without answers, since tiers without a rate are passed
  // over.
  const progress = given.length > 0 ? (midpointProgress(given) ?? smoothedRate(given)) : 0
  return estimateFromBoundary(index, tiers, boundary, progress, unknownTierRate)
}

/** The 95 % interval of the size, from each tier's rate drawn out of its Beta distribution. */
export function tierSizeInterval(
  index: TierIndex,
  answers: TierAnswers,
  { samples = 400, random = Math.random, ...options }: IntervalOptions = {},
): [number, number] {
  const tiers = groupAnswersByTier(index, answers).filter((given) => given.length > 0)
  return simulateInterval(
    samples,
    () => new Map(tiers.flatMap((given) => simulateAnswers(given, random))),
    (simulated) => estimateTierSize(index, simulated, options).estimateSize,
  )
}

/**
 * Keeps the words and redraws their levels. Two known of four give Beta(2.5, 2.5); a rate of 0.6
 * then makes round(2.4) = 2 words known, the first two in answer order. Unsure never comes out, as
 * its quarter point is already in the score.
 */
function simulateAnswers(given: TierAnswer[], random: Random): [string, number][] {
  const score = scoreSum(given)
  // The added halves keep both parameters above zero when all or none of the words were known.
  const rate = drawBeta(score + 0.5, given.length - score + 0.5, random)
  const known = Math.round(rate * given.length)
  return given.map(({ word }, i) => [word, i < known ? AnswerLevel.Known : AnswerLevel.Unknown])
}
