import { editTolerance, prefixAwareDistance } from '../../utils/text/editDistance'
import { segmentChinese } from '../chineseText'
import { SUGGESTION_LIMIT, toWordSuggestion } from '../suggestionRanking'
import type { DictEntry, WordSuggestion, ZhCandidate } from './protocol'
import type { DictionaryQueries } from './queries'

/** How many near spellings are looked up in the frequency table. */
const SHORTLIST_LENGTH = 32

interface NearWord {
  word: string
  distance: number
}

/** The typed headword itself, which can be a phrase, and then the words that begin with it. */
export function prefixSuggestions(queries: DictionaryQueries, prefix: string): WordSuggestion[] {
  const own = queries.entryOf(prefix)
  const typed = own ? [suggestionOf(queries, prefix, own)] : []
  const completions = queries.completionsOf(prefix).map(toWordSuggestion)
  const others = completions.filter(({ word }) => word !== typed[0]?.word)
  return [...typed, ...others].slice(0, SUGGESTION_LIMIT)
}

/** Near spellings with the same first letter: the closest first, then the most frequent. */
export function fuzzySuggestions(queries: DictionaryQueries, input: string): WordSuggestion[] {
  const term = input.trim().toLowerCase()
  if (term.length < 3) return []
  return fuzzySuggestCandidates(term, queries.fuzzyWordCandidates(term.charAt(0)))
    .map((near) => ({ ...near, rank: queries.rankOf(near.word) }))
    .sort((a, b) => a.distance - b.distance || a.rank - b.rank || shorterFirst(a, b))
    .slice(0, SUGGESTION_LIMIT)
    .flatMap(({ word }) => {
      const entry = queries.entryOf(word)
      return entry ? [suggestionOf(queries, word, entry)] : []
    })
}

/** The headwords for a Chinese term, or else those that have each of its words. */
export function zhPrefixCandidates(queries: DictionaryQueries, term: string): ZhCandidate[] {
  const candidates = queries.headwordsForTerm(term)
  return candidates.length > 0 ? candidates : zhFallbackCandidates(queries, term)
}

function suggestionOf(queries: DictionaryQueries, word: string, { pos, t = '' }: DictEntry) {
  return toWordSuggestion({ word: queries.spellingOf(word), pos, t })
}

function zhFallbackCandidates(queries: DictionaryQueries, term: string): ZhCandidate[] {
  const segments = [...new Set(segmentChinese(term))]
  if (segments.length < 2) return []
  try {
    return queries.headwordsForSegments(segments)
  } catch (error) {
    console.warn('[dict.worker] zh fallback failed:', error)
    return []
  }
}

function fuzzySuggestCandidates(term: string, words: string[]): NearWord[] {
  const tolerance = editTolerance(term)
  return [...new Set(words)]
    .map((word) => ({ word, distance: prefixAwareDistance(term, word) }))
    .filter(({ distance }) => distance <= tolerance)
    .sort((a, b) => a.distance - b.distance || shorterFirst(a, b))
    .slice(0, SHORTLIST_LENGTH)
}

function shorterFirst(a: NearWord, b: NearWord): number {
  return a.word.length - b.word.length || a.word.localeCompare(b.word)
}
