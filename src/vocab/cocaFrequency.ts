import { singleFlight } from '../utils/async'
import { fetchWithTimeout } from '../utils/network/request'

/** Lower-case words with their frequency rank `r`, 1 for the most frequent; words can share a rank. */
export type CocaFrequencyTable = Record<string, { r: number; d: string }>

/** Words behind this rank count as advanced. */
export const ADVANCED_RANK = 5000

/** One label for each frequency tier. */
export const EXAM_LEVEL_LABELS = ['基础', 'CET4', 'CET6', '考研', 'IELTS', 'GRE'] as const

/** The colour of each frequency tier. */
export const TIER_COLOR_VARS = EXAM_LEVEL_LABELS.map((_, tier) => `var(--book-tier-${tier})`)

/** The ranks of each tier, both bounds included. */
const FREQUENCY_TIERS = [
  { min: 1, max: 1000 },
  { min: 1001, max: 3000 },
  { min: 3001, max: 5000 },
  { min: 5001, max: 10_000 },
  { min: 10_001, max: 20_000 },
  { min: 20_001, max: 60_000 },
]

let loadedTable: CocaFrequencyTable | null = null

/** Resolves to the same table object for the life of the page; a failed load is tried again. */
export const loadCocaFrequency = singleFlight(async (): Promise<CocaFrequencyTable> => {
  if (loadedTable) return loadedTable
  const response = await fetchWithTimeout('/dictionaries/coca-frequency.json')
  if (!response.ok) throw new Error(`coca-frequency fetch failed: ${response.status}`)
  // Without a prototype, so that a word such as "valueOf" finds no inherited member.
  const table: CocaFrequencyTable = Object.setPrototypeOf(await response.json(), null)
  loadedTable = table
  return table
})

/** The table if it is loaded; never starts a load. */
export function getCocaFrequency(): CocaFrequencyTable | null {
  return loadedTable
}

/** Infinity for a word that the table lacks. */
export function rankOf(word: string, table: CocaFrequencyTable): number {
  const key = word.toLowerCase()
  return Object.hasOwn(table, key) ? table[key]!.r : Number.POSITIVE_INFINITY
}

/** The tier, 0 to 5, of a rank; a rank that is none belongs to the rarest. */
export function tierIndexOf(rank: number): number {
  const tier = FREQUENCY_TIERS.findIndex(({ min, max }) => min <= rank && rank <= max)
  return tier >= 0 ? tier : FREQUENCY_TIERS.length - 1
}
