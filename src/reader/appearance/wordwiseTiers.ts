export type WordwiseDensity = 'few' | 'normal' | 'more'

/** The vocabulary tiers that can be coloured. */
export const WORDWISE_TIERS: readonly number[] = [1, 2, 3, 4, 5, 6, 7]
export const DEFAULT_WORDWISE_TIERS: readonly number[] = [1, 2, 3, 4, 5, 6]

export const WORDWISE_DENSITY_LABELS: Record<WordwiseDensity, string> = {
  few: '少',
  normal: '正常',
  more: '多',
}

const LOWEST_GLOSSED_TIER: Record<WordwiseDensity, number> = { few: 5, normal: 3, more: 1 }

/** An empty list means that every tier is off; a list of nothing but rubbish means the default. */
export function sanitizeWordwiseTiers(value: unknown): readonly number[] {
  if (!Array.isArray(value)) return DEFAULT_WORDWISE_TIERS
  const tiers = WORDWISE_TIERS.filter((tier) => value.includes(tier))
  return tiers.length || !value.length ? tiers : DEFAULT_WORDWISE_TIERS
}

export function normalizeWordwiseDensity(value: unknown): WordwiseDensity {
  return value === 'few' || value === 'more' ? value : 'normal'
}

export function wordwiseTiersForDensity(density: WordwiseDensity): number[] {
  return WORDWISE_TIERS.filter((tier) => tier >= LOWEST_GLOSSED_TIER[density])
}

/** Bit n stands for tier n. */
export function wordwiseTierMask(tiers: readonly number[]): number {
  return tiers.reduce((mask, tier) => mask | (1 << tier), 0)
}
