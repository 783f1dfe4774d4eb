import { withTimeout } from '../utils/async'
import { containsHan } from '../utils/text/containsHan'
import { rankZhCandidates, SUGGESTION_LIMIT, toWordSuggestion } from './suggestionRanking'
import {
  type DictEntry,
  emptyAnswer,
  type FoundEntries,
  type PhraseMatch,
  type PhraseQuery,
  type WordSuggestion,
} from './worker/protocol'
import { askWorker, ensureDictReady, isDictReady } from './workerConnection'

export type {
  DictEntry,
  ExampleItem,
  PhraseEntry,
  PhraseMatch,
  WordSuggestion,
} from './worker/protocol'
export { ensureDictReady, isDictReady }

export interface DictLookupResult extends FoundEntries {
  primary: DictEntry | null
  pronByHeadword: Record<string, string>
  /** The dictionary could not answer; it may well have the word. */
  failed?: true
}

const PHRASE_TIMEOUT_MS = 15_000

/** With fewer completions than this, near spellings are offered too. */
const ENOUGH_COMPLETIONS = 3

/** The entries of a word and its lemmas; empty at once while the dictionary is not ready. */
export async function lookupWord(word: string): Promise<DictLookupResult> {
  const answer = isDictReady() ? await askWorker('lookup', { word }) : emptyAnswer('lookup')
  return {
    primary: answer.entry,
    form: answer.form,
    allEntries: answer.allEntries,
    // A message gives every object a prototype back, and "constructor" is an English word.
    pronByHeadword: Object.assign(Object.create(null), answer.pronByHeadword),
    failed: answer.failed,
  }
}

/** The headword of each token, or null where the dictionary has none. Rejects when a request fails. */
export async function lemmatizeTokens(tokens: string[]): Promise<(string | null)[]> {
  if (tokens.length === 0 || !(await ensureDictReady())) return tokens.map(() => null)
  const { lemmas } = await askWorker('batchLemma', { tokens })
  if (lemmas.length < tokens.length) throw new Error('The dictionary did not answer')
  return lemmas
}

/** The distinct headwords of a text, in the order of their first occurrence. */
export async function lemmatizeSection(text: string): Promise<string[]> {
  return (await ensureDictReady()) ? (await askWorker('lemmatizeSection', { text })).lemmas : []
}

/** The listed phrases in or around a selection. Works without the dictionary's database. */
export async function lookupPhrase(query: PhraseQuery): Promise<PhraseMatch[]> {
  const selection = query.selection.trim()
  if (!selection) return []
  const reply = askWorker('lookupPhrase', { ...query, selection })
  return (await withTimeout(reply, PHRASE_TIMEOUT_MS, () => emptyAnswer('lookupPhrase'))).items
}

/** Words for a search field: completions of English input, or headwords for a Chinese meaning. */
export async function suggestWords(input: string): Promise<WordSuggestion[]> {
  const term = input.trim()
  if (!term || !(await ensureDictReady())) return []
  return containsHan(term) ? suggestChinese(term) : suggestLatin(term.toLowerCase())
}

async function suggestLatin(prefix: string): Promise<WordSuggestion[]> {
  const completions = (await askWorker('suggest', { prefix })).items
  if (completions.length >= ENOUGH_COMPLETIONS || prefix.length < 3) return completions
  const listed = new Set(completions.map(({ word }) => word))
  const near = (await askWorker('suggestFuzzy', { term: prefix })).items
  return [...completions, ...near.filter(({ word }) => !listed.has(word))].slice(
    0,
    SUGGESTION_LIMIT,
  )
}

async function suggestChinese(term: string): Promise<WordSuggestion[]> {
  const { items } = await askWorker('suggestZh', { term })
  return rankZhCandidates(items, term).slice(0, SUGGESTION_LIMIT).map(toWordSuggestion)
}
