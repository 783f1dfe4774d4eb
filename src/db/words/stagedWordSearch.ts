import { containsHan } from '../../utils/text/containsHan'
import { editTolerance, prefixAwareDistance } from '../../utils/text/editDistance'
import { collapseLower, foldText, queryTerms } from '../../utils/text/foldText'
import type { StagedWord } from '../schema'
import { newestFirst, normalizeSentence, stagedDefinitions } from './stagedWords'

type WordForms = Pick<StagedWord, 'word' | 'inflection'>

/** Takes the staged words in any order and in any number of steps. */
interface StagedWordSearch {
  examine: (word: StagedWord) => void
  /** The best first, the newest first among equals. */
  results: () => StagedWord[]
}

/** Scores of a word that is the query, and of one that begins with it; those that only resemble it have less. */
const EXACT_SCORE = 1000
export const PREFIX_SCORE = 600
const NO_HIT = { hit: false, score: 0 }

/**
 * A Chinese query is sought in the definitions. Any other is sought in the words, and in their
 * sentences when it means none of them.
 */
export function startStagedWordSearch(query: string): StagedWordSearch {
  const isChinese = containsHan(query)
  const scoreOf = stagedWordScorer(query)
  const hits: { word: StagedWord; score: number }[] = []
  const inText: StagedWord[] = []
  return {
    examine(word) {
      const { hit, score } = isChinese ? NO_HIT : scoreOf(word)
      if (hit) hits.push({ word, score })
      if (hits.length) return
      const texts = isChinese
        ? stagedDefinitions(word).map(({ text }) => text.toLowerCase())
        : [normalizeSentence(word.exampleSentence)]
      if (texts.some((text) => text.includes(query))) inText.push(word)
    },
    results() {
      if (!hits.length) return inText.sort(newestFirst)
      hits.sort((a, b) => b.score - a.score || newestFirst(a.word, b.word))
      return hits.map(({ word }) => word)
    },
  }
}

/** One word of a query may be misspelt or only begun; several must stand there as typed. */
export function stagedWordScorer(
  query: string,
): (saved: WordForms) => { hit: boolean; score: number } {
  const text = foldText(collapseLower(query))
  if (!text) return () => NO_HIT
  const [term, ...others] = queryTerms(text)
  if (!term || others.length) {
    return (saved) => ({ hit: foldedForms(saved).join(' ').includes(text), score: 0 })
  }
  const tolerance = editTolerance(term)
  return (saved) => {
    let best = { distance: tolerance + 1, exact: false }
    for (const form of foldedForms(saved)) {
      // "in spite of" has only one word that counts, with which it does not even begin.
      if (text !== term && form === text) return { hit: true, score: EXACT_SCORE }
      const distance = form ? prefixAwareDistance(term, form) : Number.POSITIVE_INFINITY
      if (distance < best.distance) best = { distance, exact: form === term }
    }
    if (best.distance > tolerance) return NO_HIT
    if (best.exact) return { hit: true, score: EXACT_SCORE }
    return { hit: true, score: best.distance === 0 ? PREFIX_SCORE : 300 - 50 * best.distance }
  }
}

function foldedForms({ word, inflection }: WordForms): string[] {
  return [word, inflection ?? ''].map(foldText)
}
