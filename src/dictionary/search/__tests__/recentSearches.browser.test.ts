/*
 * Takes the stored list through a repeat, the limit and a value of the wrong shape, in the
 * browser's own `localStorage`. Each step builds on what the last one stored.
 */
import { expect, test } from 'vitest'
import { addRecentSearch, readRecentSearches } from '../recentSearches'

const KEY = 'nuvik_dictionary_recent'

test('recent searches keep their order, each once, and no more than ten', () => {
  localStorage.setItem(KEY, '["pear", 5, "apple", "fig"]')
  addRecentSearch('apple')
  expect(readRecentSearches()).toEqual(['apple', 'pear', 'fig'])
  // Three and nine make twelve, so "fig" and "pear" drop out and "apple" comes last.
  for (let i = 0; i < 9; i++) addRecentSearch(`word${i}`)
  expect(readRecentSearches()).toHaveLength(10)
  expect(readRecentSearches().at(-1)).toBe('apple')
  localStorage.setItem(KEY, '{"0": "apple"}')
  expect(readRecentSearches()).toEqual([])
  localStorage.removeItem(KEY)
})
