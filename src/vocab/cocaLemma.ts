import lemmatizer from 'wink-lemmatizer'
import { type CocaFrequencyTable, rankOf } from './cocaFrequency'

/** The headwords that a word form may belong to, best guesses first. */
export function lemmaCandidates(form: string): string[] {
  const word = form.trim().toLowerCase()
  const stems = [lemmatizer.verb(word), lemmatizer.noun(word), lemmatizer.adjective(word)]
  if (word.length > 4 && word.endsWith('ly')) stems.push(word.slice(0, -2))
  if (word.length > 5 && word.endsWith('ily')) stems.push(`${word.slice(0, -3)}y`)
  return [...new Set([...stems, word])].filter((stem) => word.length > 1 && stem.length > 1)
}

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
