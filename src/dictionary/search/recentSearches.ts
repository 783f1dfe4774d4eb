/*
 * Keeps the latest queries as one JSON array. Each write starts from a filtered read, so entries
 * that aren't strings vanish with the next search.
 */
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'

const RECENT_SEARCHES_KEY = 'nuvik_dictionary_recent'
const RECENT_SEARCH_LIMIT = 10

/** What was looked up last, the newest first. */
export function readRecentSearches(): string[] {
  const stored = readCachedJson(RECENT_SEARCHES_KEY)
  if (!Array.isArray(stored)) return []
  return stored.filter((query) => typeof query === 'string').slice(0, RECENT_SEARCH_LIMIT)
}

/**
 * A repeated query moves to the front: "apple" added to pear, apple, fig gives apple, pear, fig.
 * Capitals count as a difference.
 */
export function addRecentSearch(query: string): void {
  const earlier = readRecentSearches().filter((other) => other !== query)
  writeCachedJson(RECENT_SEARCHES_KEY, [query, ...earlier].slice(0, RECENT_SEARCH_LIMIT))
}
