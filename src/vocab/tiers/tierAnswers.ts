import { clamp } from '../../utils/clamp'
import { sum } from '../numbers'
import { BEYOND_TIER, TIER_IDS, type TierIndex, type TierWord } from './tierIndex'

/** Words with the level they were answered with. */
export type TierAnswers = ReadonlyMap<string, number>

export interface TierAnswer extends TierWord {
  level: number
  score: number
}

export const AnswerLevel = { Unknown: 1, Unsure: 2, Known: 3 } as const

/** By level. */
const ANSWER_SCORES = [0, 0, 0.25, 1] as const

export function clampLevel(level: number): number {
  return clamp(Math.round(level), AnswerLevel.Unknown, AnswerLevel.Known)
}

/** One list for each tier, in answer order; answers to words outside the index are dropped. */
export function groupAnswersByTier(index: TierIndex, answers: TierAnswers): TierAnswer[][] {
  const tiers: TierAnswer[][] = TIER_IDS.map(() => [])
  for (const [word, given] of answers) {
    const entry = index.byWord.get(word)
    const level = clampLevel(given)
    if (entry) tiers[entry.tier]!.push({ ...entry, level, score: ANSWER_SCORES[level] ?? 0 })
  }
  return tiers
}

export function scoreSum(answers: TierAnswer[]): number {
  return sum(answers.map(({ score }) => score))
}

/** Undefined without answers. */
export function meanTierScore(answers: TierAnswer[]): number | undefined {
  return answers.length > 0 ? scoreSum(answers) / answers.length : undefined
}

/** How many of the words were at least vaguely familiar. */
export function countHits(answers: TierAnswer[]): number {
  return answers.filter(({ score }) => score > 0).length
}

/** The first tier that the user no longer mostly knows, judged by its mean score. */
export function findBoundaryTier(index: TierIndex, answers: TierAnswers, threshold = 0.7): number {
  return firstTierBelow(groupAnswersByTier(index, answers).map(meanTierScore), threshold)
}

/** Tiers without a rate are passed over; the last tier is the boundary when no other is. */
export function firstTierBelow(rates: (number | undefined)[], threshold: number): number {
  const tier = rates.findIndex((rate) => rate !== undefined && rate < threshold)
  return tier < 0 ? BEYOND_TIER : tier
}
