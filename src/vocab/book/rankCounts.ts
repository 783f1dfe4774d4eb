/** How often a book uses a word of some frequency rank. */
export interface RankCount {
  rank: number
  count: number
}

export function tokensOf(words: RankCount[]): number {
  return words.reduce((sum, { count }) => sum + count, 0)
}

/** The smallest rank up to which the words make a share of `total`; null when they never do. */
export function rankAtTokenShare(words: RankCount[], total: number, share: number): number | null {
  if (total <= 0 || !(share > 0)) return null
  let passed = 0
  for (const { rank, count } of words.toSorted((a, b) => a.rank - b.rank)) {
    passed += count
    if (passed >= total * share) return rank
  }
  return null
}
