/** Lower-case words with their frequency rank `r`, 1 for the most frequent; words can share a rank. */
export type CocaFrequencyTable = Record<string, { r: number; d: string }>

/** Words behind this rank count as advanced. */
export const ADVANCED_RANK = 5000

/** One label for each frequency tier. */
export const EXAM_LEVEL_LABELS = ['基础', 'CET4', 'CET6', '考研', 'IELTS', 'GRE'] as const

/** The last rank of each tier but the open one. */
const TIER_ENDS = [1000, 3000, 5000, 10_000, 20_000]

/** Infinity for a word that the table lacks. */
export function rankOf(word: string, table: CocaFrequencyTable): number {
  const key = word.toLowerCase()
  return Object.hasOwn(table, key) ? table[key]!.r : Number.POSITIVE_INFINITY
}

/** The tier, 0 to 5, of a rank; a rank that is none belongs to the rarest. */
export function tierIndexOf(rank: number): number {
  const tier = TIER_ENDS.findIndex((end) => rank <= end)
  return rank >= 1 && tier >= 0 ? tier : TIER_ENDS.length
}
