import { editTolerance, prefixAwareDistance } from '../../utils/editDistance'
import { collapseLower, foldText, queryTerms } from '../../utils/foldText'
import type { StagedWord } from '../schema'
import { newestFirst, normalizeSentence } from './stagedWords'

const NO_HIT = { hit: false, score: 0 }

/** The saved words that a query means, the best first; else those whose sentence holds its text. */
export function rankStagedWordsByQuery(words: StagedWord[], query: string): StagedWord[] {
  if (!query) return words
  const hits = words
    .map((word) => ({ word, ...savedWordSearchScore(word, query) }))
    .filter(({ hit }) => hit)
  if (hits.length) {
    hits.sort((a, b) => b.score - a.score || newestFirst(a.word, b.word))
    return hits.map(({ word }) => word)
  }
  return words
    .filter(({ exampleSentence }) => normalizeSentence(exampleSentence).includes(query))
    .sort(newestFirst)
}

/** One word of a query may be misspelt or only begun; several must stand there as typed. */
export function savedWordSearchScore(
  saved: Pick<StagedWord, 'word' | 'inflection'>,
  query: string,
): { hit: boolean; score: number } {
  const text = foldText(collapseLower(query))
  if (!text) return NO_HIT
  const forms = [saved.word, saved.inflection ?? ''].map(foldText)
  const [term, ...others] = queryTerms(text)
  if (!term || others.length) return { hit: forms.join(' ').includes(text), score: 0 }

  let best = { distance: editTolerance(term) + 1, exact: false }
  for (const form of forms) {
    const distance = form ? prefixAwareDistance(term, form) : Number.POSITIVE_INFINITY
    if (distance < best.distance) best = { distance, exact: form === term }
  }
  if (best.distance > editTolerance(term)) return NO_HIT
  if (best.exact) return { hit: true, score: 1000 }
  return { hit: true, score: best.distance === 0 ? 600 : 300 - 50 * best.distance }
}
