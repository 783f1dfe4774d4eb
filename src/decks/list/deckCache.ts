import type { Deck, DeckStats } from '../../db/database'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'

/** What the last visit saw, for the first paint; undefined where nothing usable is stored. */
interface DeckCache {
  decks?: Deck[]
  savedId: number | null
  stats?: DeckStats
}

const DECKS_KEY = 'nuvik_cache_decks'
const SAVED_ID_KEY = 'nuvik_cache_savedId'
const STATS_KEY = 'nuvik_cache_stats'

export function readDeckCache(): DeckCache {
  const decks = readCachedJson(DECKS_KEY)
  const savedId = readCachedJson(SAVED_ID_KEY)
  const stats = readCachedJson(STATS_KEY) as Record<keyof DeckStats, unknown> | null
  const isDeckList = Array.isArray(decks) && decks.every((deck) => typeof deck?.name === 'string')
  return {
    decks: isDeckList ? decks : undefined,
    savedId: typeof savedId === 'number' ? savedId : null,
    stats: stats
      ? { dueCounts: mapById(stats.dueCounts), cardCounts: mapById(stats.cardCounts) }
      : undefined,
  }
}

export function cacheDecks(decks: Deck[], savedId: number | null): void {
  writeCachedJson(DECKS_KEY, decks)
  writeCachedJson(SAVED_ID_KEY, savedId)
}

export function cacheDeckStats({ dueCounts, cardCounts }: DeckStats): void {
  // JSON would turn a map into an empty object.
  writeCachedJson(STATS_KEY, {
    dueCounts: Object.fromEntries(dueCounts),
    cardCounts: Object.fromEntries(cardCounts),
  })
}

function mapById<Value>(stored: unknown): Map<number, Value> {
  return new Map(Object.entries(stored ?? {}).map(([id, value]) => [Number(id), value as Value]))
}
