import { pickOne, type Random } from '../random'
import {
  estimateFromBoundary,
  simulateInterval,
  smoothedRate,
  type TierSizeEstimate,
} from './sizeEstimate'
import { firstTierBelow, groupAnswersByTier, hitRate, type TierAnswers } from './tierAnswers'
import type { TierIndex } from './tierIndex'

const BOUNDARY_HIT_RATE = 0.75
const RESAMPLES = 120

/**
 * The estimator of the vocabulary test. For finding the boundary a vaguely familiar word counts as
 * known; for the progress inside the boundary tier it counts only a quarter.
 */
export function estimateTierSizeV2(index: TierIndex, answers: TierAnswers): TierSizeEstimate {
  const tiers = groupAnswersByTier(index, answers)
  const boundary = firstTierBelow(tiers.map(hitRate), BOUNDARY_HIT_RATE)
  return estimateFromBoundary(index, tiers, boundary, smoothedRate(tiers[boundary]!))
}

/** The 95 % interval of the size, from resampling the answers within each tier. */
export function tierSizeIntervalV2(
  index: TierIndex,
  answers: TierAnswers,
  { random = Math.random }: { random?: Random } = {},
): [number, number] {
  const tiers = groupAnswersByTier(index, answers)
  const resample = () => tiers.flatMap((given) => given.map(() => pickOne(given, random)))
  return simulateInterval(
    RESAMPLES,
    () => new Map(resample().map(({ word, level }) => [word, level])),
    (resampled) => estimateTierSizeV2(index, resampled).estimateSize,
  )
}
