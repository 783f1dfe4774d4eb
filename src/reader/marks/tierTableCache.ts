import { singleFlight } from '../../utils/async'
import { loadReaderSettings } from '../appearance/readerSettings'
import { wordwiseTierMask } from '../appearance/wordwiseTiers'
import type { TierTable } from './tierTable'

/** The table built last, kept for the next book. */
let built: { key: string; table: TierTable } | undefined

export const tierTableFor = singleFlight(async (tiers: readonly number[], fade: boolean) => {
  const key = keyOf(tiers, fade)
  if (built?.key === key) return built.table
  // The lemmatizer is large, and the book need not wait for it.
  const { loadTierTable } = await import('./tierTable')
  const table = await loadTierTable(tiers, fade)
  built = { key, table }
  return table
}, keyOf)

/** A first chapter waits for its colours, so their table is best built before a book is opened. */
export async function preloadTierTable(): Promise<void> {
  const { tierColoring, tierEnabled, tierSimpleFade } = await loadReaderSettings()
  if (tierColoring && tierEnabled.length) await tierTableFor(tierEnabled, tierSimpleFade)
}

function keyOf(tiers: readonly number[], fade: boolean): string {
  return `${wordwiseTierMask(tiers)}${fade ? '|fade' : ''}`
}
