/** How often a card was given each rating. */
export interface RatingCounts {
  again: number
  hard: number
  good: number
  easy: number
}

export const NO_RATINGS: Readonly<RatingCounts> = { again: 0, hard: 0, good: 0, easy: 0 }

const HARD_WEIGHT_PENALTY = 0.5
const EASY_WEIGHT_BONUS = 0.2

/** For a confidence of 95 %. */
const WILSON_Z = 1.96

/** From 0 to 100: how surely the card is known, as the lower bound of a Wilson interval. */
export function confidenceScore(counts: RatingCounts): number {
  const total = ratingTotal(counts)
  if (total === 0) return 0
  const { hard, good, easy } = counts
  const successes = (1 - HARD_WEIGHT_PENALTY) * hard + good + (1 + EASY_WEIGHT_BONUS) * easy
  const share = Math.min(1, successes / total)
  const z2 = WILSON_Z ** 2
  const centre = share + z2 / (2 * total)
  const margin = WILSON_Z * Math.sqrt((share * (1 - share)) / total + z2 / (4 * total ** 2))
  return Math.max(0, (centre - margin) / (1 + z2 / total)) * 100
}

/** From 0 to 100; a card without ratings counts as difficult. */
export function difficultyScore(counts: RatingCounts): number {
  return 100 - confidenceScore(counts)
}

/** From 1 to 4, the hardest. */
export function difficultySeverity(difficulty: number): 1 | 2 | 3 | 4 {
  if (difficulty >= 80) return 4
  if (difficulty >= 60) return 3
  return difficulty >= 40 ? 2 : 1
}

/** Makes cards that were forgotten again and again weigh more. */
export function lapseWeight(again: number, lapses: number): number {
  return 1 + 0.15 * Math.log(1 + again) + 0.1 * Math.log(1 + lapses)
}

/** Makes cards that have meanwhile got a long interval weigh less. */
export function intervalDamping(days: number): number {
  return 30 / (30 + Math.max(0, days))
}

export function ratingTotal({ again, hard, good, easy }: RatingCounts): number {
  return again + hard + good + easy
}
