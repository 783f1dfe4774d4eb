/*
 * Keeps the deck list, the two ids and the counts as JSON between visits. Decks and counts are
 * written separately, because they arrive from separate queries, and are read together. Reading
 * checks the shape of the list and the ids, so that unusable data comes back as undefined or null.
 */
import type { Deck, DeckStats } from '../../db/database'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'

/** What the last visit saw, for the first paint; undefined where nothing usable is stored. */
interface DeckCache {
  decks?: Deck[]
  savedId: number | null
  /** Of the wordbook that studying is narrowed to. */
  activeId: number | null
  stats?: DeckStats
}

const DECKS_KEY = 'nuvik_cache_decks'
const SAVED_ID_KEY = 'nuvik_cache_savedId'
const ACTIVE_ID_KEY = 'nuvik_cache_activeId'
const STATS_KEY = 'nuvik_cache_stats'

export function readDeckCache(): DeckCache {
  const decks = readCachedJson(DECKS_KEY)
  const stats = readCachedJson(STATS_KEY) as Record<keyof DeckStats, unknown> | null
  // One entry without a text name rejects the whole list. An empty array passes, and so stays
  // distinct from a list that was never stored.
  const isDeckList = Array.isArray(decks) && decks.every((deck) => typeof deck?.name === 'string')
  return {
    decks: isDeckList ? decks : undefined,
    savedId: readCachedId(SAVED_ID_KEY),
    activeId: readCachedId(ACTIVE_ID_KEY),
    stats: stats
      ? { dueCounts: mapById(stats.dueCounts), cardCounts: mapById(stats.cardCounts) }
      : undefined,
  }
}

export function cacheDecks({ decks, savedId, activeId }: Omit<DeckCache, 'stats'>): void {
  writeCachedJson(DECKS_KEY, decks)
  writeCachedJson(SAVED_ID_KEY, savedId)
  writeCachedJson(ACTIVE_ID_KEY, activeId)
}

export function cacheDeckStats({ dueCounts, cardCounts }: DeckStats): void {
  // JSON would turn a map into an empty object.
  writeCachedJson(STATS_KEY, {
    dueCounts: Object.fromEntries(dueCounts),
    cardCounts: Object.fromEntries(cardCounts),
  })
}

function readCachedId(key: string): number | null {
  const id = readCachedJson(key)
  return typeof id === 'number' ? id : null
}

function mapById<Value>(stored: unknown): Map<number, Value> {
  // Object keys come back as text, so `{"7": 3}` has to become a map from the number 7 to 3. A
  // missing object gives an empty map.
  return new Map(Object.entries(stored ?? {}).map(([id, value]) => [Number(id), value as Value]))
}
