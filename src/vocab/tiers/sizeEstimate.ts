import { clamp } from '../../utils/clamp'
import { sum } from '../numbers'
import { meanTierScore, scoreSum, type TierAnswer, type TierAnswers } from './tierAnswers'
import { BEYOND_TIER, beyondSegmentOf, type TierIndex } from './tierIndex'

export interface TierSizeEstimate {
  boundaryTier: number
  /** The share of the boundary tier that is taken as known. */
  boundaryProgress: number
  /** Not rounded. */
  estimateSize: number
  /** Mean score per tier, 0 without answers. */
  tierRates: number[]
  tierCounts: number[]
  tierTested: number[]
  /** The known share of each tier that went into the size. */
  effectiveRates: number[]
  /** The known share of every tier above the boundary. */
  unknownRate: number
  /** Null unless the boundary is the last tier. */
  beyondSegmentRates: number[] | null
}

export interface EstimatorOptions {
  boundaryRateThreshold?: number
  unknownTierRate?: number
}

const BEYOND_SEGMENT_FLOORS = [0.1, 0.03, 0.01]
const MIN_INTERVAL_SAMPLES = 20

/** What the estimators share: the size that follows from a boundary tier and the progress in it. */
export function estimateFromBoundary(
  index: TierIndex,
  tiers: TierAnswer[][],
  boundaryTier: number,
  boundaryProgress: number,
  unknownRate = rateAbove(tiers, boundaryTier),
): TierSizeEstimate {
  const effectiveRates = tiers.map((_, tier): number => {
    if (tier === boundaryTier) return boundaryProgress
    return tier < boundaryTier ? 1 : unknownRate
  })
  const knownCounts = index.counts.map((count, tier) => count * effectiveRates[tier]!)
  const beyondSegmentRates = boundaryTier === BEYOND_TIER ? estimateBeyondSegmentRates(tiers) : null
  if (beyondSegmentRates) {
    const known = sum(index.beyondSegments.map(({ length }, i) => length * beyondSegmentRates[i]!))
    knownCounts[BEYOND_TIER] = known
    effectiveRates[BEYOND_TIER] = known / (index.counts[BEYOND_TIER] || 1)
  }
  return {
    boundaryTier,
    boundaryProgress,
    estimateSize: sum(knownCounts),
    tierRates: tiers.map((answers) => meanTierScore(answers) ?? 0),
    tierCounts: index.counts,
    tierTested: tiers.map((answers) => answers.length),
    effectiveRates,
    unknownRate,
    beyondSegmentRates,
  }
}

/** The mean score, pulled towards one half so that few answers never mean all or nothing. */
export function smoothedRate(answers: TierAnswer[]): number {
  return (scoreSum(answers) + 0.5) / (answers.length + 1)
}

/** Halfway between familiar and unfamiliar words; undefined unless they lie cleanly apart. */
export function midpointProgress(answers: TierAnswer[]): number | undefined {
  const familiar = answers.filter(({ score }) => score > 0).map(({ pos }) => pos)
  const unfamiliar = answers.filter(({ score }) => score === 0).map(({ pos }) => pos)
  if (familiar.length === 0 || unfamiliar.length === 0) return undefined
  const [last, first] = [Math.max(...familiar), Math.min(...unfamiliar)]
  return last < first ? (last + first) / 2 : undefined
}

/** The middle 95 % of the sizes that simulated answers give; 0 to 0 when there are too few. */
export function simulateInterval(
  samples: number,
  drawAnswers: () => TierAnswers,
  sizeOf: (answers: TierAnswers) => number,
): [number, number] {
  const sizes = Array.from({ length: samples }, drawAnswers)
    .filter((answers) => answers.size > 0)
    .map(sizeOf)
    .sort((a, b) => a - b)
  if (sizes.length < MIN_INTERVAL_SAMPLES) return [0, 0]
  return [Math.round(quantile(sizes, 0.025)), Math.round(quantile(sizes, 0.975))]
}

/** Interpolates between neighbours; NaN for an empty list. */
export function quantile(sorted: readonly number[], share: number): number {
  const place = (sorted.length - 1) * share
  const below = sorted[Math.floor(place)] ?? Number.NaN
  const above = sorted[Math.ceil(place)] ?? Number.NaN
  return below + (above - below) * (place - Math.floor(place))
}

function rateAbove(tiers: TierAnswer[][], boundaryTier: number): number {
  const answers = tiers.slice(boundaryTier + 1).flat()
  return answers.length > 0 ? clamp(smoothedRate(answers), 0.005, 0.04) : 0.03
}

function estimateBeyondSegmentRates(tiers: TierAnswer[][]): number[] {
  return BEYOND_SEGMENT_FLOORS.map((floor, segment) => {
    const answers = tiers[BEYOND_TIER]!.filter(
      ({ cocaRank }) => beyondSegmentOf(cocaRank) === segment,
    )
    return answers.length > 0 ? Math.max(floor, smoothedRate(answers)) : floor
  })
}
