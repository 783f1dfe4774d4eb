import { editTolerance, prefixAwareDistance } from '../../utils/text/editDistance'
import { segmentChinese } from '../chineseText'
import { SUGGESTION_LIMIT, toWordSuggestion } from '../suggestionRanking'
import { TABOO_WORDS } from '../tabooWords'
import { findEntries, ownEntries } from './lookup'
import type { DictHeadwordEntry, WordSuggestion, ZhCandidate } from './protocol'
import type { DictionaryQueries } from './queries'

/** What people type before the word that they seek: 一杯 before 水, 太 before 累. */
const PRECEDING =
  /^(?:[一两三四五六七八九十几这那][个只条杯本张件双把辆瓶碗块片台部座棵朵位名头匹间支份包盒袋封束串顿场副套根颗群]|[太很真好])(?=.)/

/** And what they type behind it, as 死了 after 累. */
const FOLLOWING = /(.)(?:死我?了|极了|[儿的了吧])$/

/** How many near spellings are looked up in the frequency table. */
const SHORTLIST_LENGTH = 32

const LONGEST_PART = 6

/** A part of a Chinese term with the words for it. */
interface PlainPart {
  text: string
  words: ZhCandidate[]
}

interface NearWord {
  word: string
  distance: number
}

/**
 * The typed headword itself, which can be a phrase, or the one that a typed form belongs to, and then the
 * words that begin with what was typed.
 */
export function prefixSuggestions(queries: DictionaryQueries, prefix: string): WordSuggestion[] {
  const own = ownEntries(queries, prefix)
  const known = own.length > 0 ? own : findEntries(queries, prefix).allEntries
  const completions = queries
    .completionsOf(prefix)
    .filter(({ word }) => isDecent(word, prefix, known.length > 0))
    .map(toWordSuggestion)
  // "Firs" is the beginning of "first" rather than a form of "fir".
  const isPlainest = ({ headword }: DictHeadwordEntry) =>
    completions.every(({ word }) => queries.rankOf(headword) < queries.rankOf(word))
  const typed = (own.length > 0 ? own : known.filter(isPlainest)).map(suggestionOf)
  const others = completions.filter(({ word }) => typed.every((known) => known.word !== word))
  return [...typed, ...others].slice(0, SUGGESTION_LIMIT)
}

/** Near spellings with the same first letter: the closest first, then the most frequent. */
export function fuzzySuggestions(queries: DictionaryQueries, input: string): WordSuggestion[] {
  const term = input.trim().toLowerCase()
  if (term.length < 3) return []
  const isKnown = findEntries(queries, term).allEntries.length > 0
  const words = queries.fuzzyWordCandidates(term.charAt(0))
  return fuzzySuggestCandidates(
    term,
    words.filter((word) => isDecent(word, term, isKnown)),
  )
    .map((near) => ({ ...near, rank: queries.rankOf(near.word) }))
    .sort((a, b) => a.distance - b.distance || a.rank - b.rank || shorterFirst(a, b))
    .slice(0, SUGGESTION_LIMIT)
    .flatMap(({ word }) => ownEntries(queries, word).slice(0, 1).map(suggestionOf))
}

/**
 * The headwords for a Chinese term. Where only rarities mention it, the plain words for its core or
 * its parts are the better answer: "glasses" and "wear" for 戴眼镜, not "bespectacled".
 */
export function zhPrefixCandidates(queries: DictionaryQueries, term: string): ZhCandidate[] {
  const candidates = queries.headwordsForTerm(term)
  const meansIt = ({ t }: ZhCandidate) => t.split(/[\s；]/).includes(term)
  if (queries.beginsPlainTerm(term) || candidates.some(meansIt)) return candidates
  const core = term.replace(PRECEDING, '').replace(FOLLOWING, '$1')
  const searches = [
    () => queries.plainHeadwordsFor(core),
    () => headwordsForParts(queries, core),
    () => candidates,
    () => headwordsForWords(queries, term),
  ]
  for (const search of searches) {
    const found = search()
    if (found.length > 0) return found
  }
  return []
}

function suggestionOf({ headword, entry: { pos, t = '' } }: DictHeadwordEntry): WordSuggestion {
  return toWordSuggestion({ word: headword, pos, t })
}

/** The plain words for 羽毛球 and 打 when nothing means 打羽毛球, the longest part first. */
function headwordsForParts(queries: DictionaryQueries, term: string): ZhCandidate[] {
  const parts: PlainPart[] = []
  let unknown = 0
  for (let rest = term; rest && unknown <= term.length / 2; ) {
    const part = plainEndingOf(queries, rest)
    if (part) parts.unshift(part)
    else unknown += 1
    rest = rest.slice(0, -(part?.text.length ?? 1))
  }
  const [first] = parts
  // The characters of a word such as 油条 say little about it, unless they are a verb and its object.
  const isVerb = first?.words.some(({ t }) =>
    t.split('\n').some((line) => line.startsWith(`v. ${first.text}`)),
  )
  const isVerbWithObject = isVerb && term.length === 2 && unknown === 0
  const isMadeOfWords = isVerbWithObject || parts.some(({ text }) => text.length > 1)
  if (!isMadeOfWords || parts.length + unknown < 2 || unknown > term.length / 2) return []
  const longestFirst = parts.toSorted((a, b) => b.text.length - a.text.length)
  // The plainest word for each part comes before others for the same: "phone, ringtone, mobile phone".
  const mostWords = Math.max(...parts.map(({ words }) => words.length))
  return Array.from({ length: mostWords }, (_, place) =>
    longestFirst.flatMap(({ words }) => words[place] ?? []),
  ).flat()
}

/** The longest ending of a text for which there are plain words. */
function plainEndingOf(queries: DictionaryQueries, text: string): PlainPart | undefined {
  for (let length = Math.min(text.length, LONGEST_PART); length > 0; length -= 1) {
    const ending = text.slice(-length)
    const words = queries.plainHeadwordsFor(ending)
    if (words.length > 0) return { text: ending, words }
  }
  return undefined
}

function headwordsForWords(queries: DictionaryQueries, term: string): ZhCandidate[] {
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

/** "Whose" is no slip of the finger: only what is no word itself can mean a taboo one. */
function isDecent(word: string, typed: string, isKnown: boolean): boolean {
  if (!TABOO_WORDS.has(word) || word === typed) return true
  return !isKnown && prefixAwareDistance(word, typed) <= 1
}

function shorterFirst(a: NearWord, b: NearWord): number {
  return a.word.length - b.word.length || a.word.localeCompare(b.word)
}
