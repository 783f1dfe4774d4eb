import type { CocaFrequencyTable } from './cocaFrequency'

export interface RankedWord {
  word: string
  rank: number
}

const sortedTables = new WeakMap<CocaFrequencyTable, readonly RankedWord[]>()

/** The table's words that have a usable rank, most frequent first; equal ranks keep its order. */
export function rankedWords(table: CocaFrequencyTable): readonly RankedWord[] {
  let words = sortedTables.get(table)
  if (!words) {
    words = Object.keys(table)
      .map((word) => ({ word, rank: table[word]!.r }))
      .filter(({ rank }) => Number.isFinite(rank) && rank > 0)
      .sort((a, b) => a.rank - b.rank)
    sortedTables.set(table, words)
  }
  return words
}

/** The words that a vocabulary of the larger size has and one of the smaller size lacks. */
export function wordsBetweenSizes(table: CocaFrequencyTable, a: number, b: number): string[] {
  return rankedWords(table)
    .slice(Math.max(0, Math.min(a, b)), Math.max(a, b))
    .map(({ word }) => word)
}
