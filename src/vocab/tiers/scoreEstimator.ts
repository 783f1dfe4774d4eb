/** Estimates by mean scores, as the lab compares them with other estimates. */

import { drawBeta, type Random } from '../random'
import {
  estimateFromBoundary,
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

const SIMULATIONS = 400

export function estimateTierSize(index: TierIndex, answers: TierAnswers): TierSizeEstimate {
  const tiers = groupAnswersByTier(index, answers)
  const boundary = findBoundaryTier(index, answers)
  const given = tiers[boundary]!
  const progress = given.length > 0 ? (midpointProgress(given) ?? smoothedRate(given)) : 0
  return estimateFromBoundary(index, tiers, boundary, progress)
}

/** The 95 % interval of the size, from each tier's rate drawn out of its Beta distribution. */
export function tierSizeInterval(
  index: TierIndex,
  answers: TierAnswers,
  { random = Math.random }: { random?: Random } = {},
): [number, number] {
  const tiers = groupAnswersByTier(index, answers).filter((given) => given.length > 0)
  return simulateInterval(
    SIMULATIONS,
    () => new Map(tiers.flatMap((given) => simulateAnswers(given, random))),
    (simulated) => estimateTierSize(index, simulated).estimateSize,
  )
}

/** Halfway between familiar and unfamiliar words; undefined unless they lie cleanly apart. */
function midpointProgress(answers: TierAnswer[]): number | undefined {
  const familiar = answers.filter(({ score }) => score > 0).map(({ pos }) => pos)
  const unfamiliar = answers.filter(({ score }) => score === 0).map(({ pos }) => pos)
  if (familiar.length === 0 || unfamiliar.length === 0) return undefined
  const [last, first] = [Math.max(...familiar), Math.min(...unfamiliar)]
  return last < first ? (last + first) / 2 : undefined
}

function simulateAnswers(given: TierAnswer[], random: Random): [string, number][] {
  const score = scoreSum(given)
  const rate = drawBeta(score + 0.5, given.length - score + 0.5, random)
  const known = Math.round(rate * given.length)
  return given.map(({ word }, i) => [word, i < known ? AnswerLevel.Known : AnswerLevel.Unknown])
}
