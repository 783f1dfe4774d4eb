import { lemmaCandidates } from '../dictionary/lemmaCandidates'
import { type CocaFrequencyTable, rankOf } from './cocaFrequency'

/** The most frequent headword of a word form, or null when the table has none of them. */
export function bestLemma(form: string, table: CocaFrequencyTable): string | null {
  let best: string | null = null
  let bestRank = Number.POSITIVE_INFINITY
  for (const lemma of lemmaCandidates(form)) {
    const rank = rankOf(lemma, table)
    if (Number.isFinite(rank) && rank > 0 && rank < bestRank) {
      best = lemma
      bestRank = rank
    }
  }
  return best
}
