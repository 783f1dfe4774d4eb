import { DICTIONARY_BOOK_ID, DICTIONARY_BOOK_TITLE, type StagedWord } from '../db/schema'
import { addStagedWord, normalizeWord } from '../db/words/stagedWords'
import { type DictEntry, type ExampleItem, ensureDictReady, lookupWord } from './dictionaryClient'
import {
  isInflectionOnly,
  mainSensesFirst,
  type PosGroup,
  sensesOfForm,
  splitTextExamples,
} from './glossLines'
import { phoneticOf, sameLetters } from './phoneticOf'

/** What the dictionary offers for a card, by part of speech. */
export interface SenseCandidateGroup extends PosGroup {
  examples: ExampleItem[]
}

/** Lookups sent to the worker together: waiting for each answer in turn takes many times as long. */
const LOOKUPS_AT_ONCE = 250

export interface LookedUpWord {
  /** With the dictionary's capitals, such as "Monday". */
  word: string
  phonetic?: string
  candidates: SenseCandidateGroup[]
}

/** The senses of a word and its phonetic; without a usable dictionary there are none. */
export async function lookupWordWithPhonetic(word: string): Promise<LookedUpWord> {
  const found = (await ensureDictReady()) ? await lookupEntry(word) : null
  if (!found) return { word, candidates: [] }
  const { entry, spelling, phonetic } = found
  return { word: spelling, candidates: sensesOf(entry), ...(phonetic && { phonetic }) }
}

export async function lookupSenseCandidates(word: string): Promise<SenseCandidateGroup[]> {
  return (await lookupWordWithPhonetic(word)).candidates
}

/** The senses of many staged words, by their ids; words that the dictionary lacks are left out. */
export async function prefetchCandidates(
  words: Pick<StagedWord, 'id' | 'word'>[],
  onProgress?: (done: number, total: number) => void,
): Promise<Map<number, SenseCandidateGroup[]>> {
  const candidates = new Map<number, SenseCandidateGroup[]>()
  if (!words.length) return candidates
  if (!(await ensureDictReady())) {
    onProgress?.(words.length, words.length)
    return candidates
  }
  const lookups = new Map<string, ReturnType<typeof lookupEntry>>()
  for (const [i, { id, word }] of words.entries()) {
    if (i % LOOKUPS_AT_ONCE === 0) {
      for (const next of words.slice(i, i + LOOKUPS_AT_ONCE)) {
        if (next.id && !lookups.has(next.word)) lookups.set(next.word, lookupEntry(next.word))
      }
    }
    if (!id) continue
    const found = await lookups.get(word)
    const groups = found ? sensesOf(found.entry) : []
    if (groups.length) candidates.set(id, groups)
    onProgress?.(i + 1, words.length)
  }
  return candidates
}

function sensesOf(entry: DictEntry): SenseCandidateGroup[] {
  return mainSensesFirst(entry).map((group) => ({ ...group, examples: examplesOf(entry, group) }))
}

/** Saves a word with what the dictionary says; null when it has no entry of its own. */
export async function addStagedWordFromDictionary(text: string): Promise<number | null> {
  const word = normalizeWord(text)
  const found = word && (await ensureDictReady()) ? await lookupEntry(word) : null
  if (!found) return null
  const { entry, spelling, phonetic } = found
  const groups = mainSensesFirst(entry)
  const senses = groups
    .map(({ pos, definitions }) => ({ pos, text: definitions[0] ?? '' }))
    .filter((sense) => sense.text.trim())
  return addStagedWord({
    word: spelling,
    bookId: DICTIONARY_BOOK_ID,
    bookTitle: DICTIONARY_BOOK_TITLE,
    cfi: '',
    exampleSentence: firstExampleSentence(entry.x),
    phonetic,
    pos: groups[0]?.pos ?? entry.pos ?? '',
    definition: senses.length ? JSON.stringify(senses) : (entry.t ?? ''),
    meaning: '',
  })
}

/** What a card for this very word says; "went" has the senses of "go", but not its sound. */
async function lookupEntry(
  word: string,
): Promise<{ entry: DictEntry; spelling: string; phonetic: string } | null> {
  try {
    const result = await lookupWord(word)
    const own = result.allEntries.find(({ headword }) => sameLetters(headword, word))
    const base = result.primary && isInflectionOnly(result.primary) ? null : result.primary
    const entry = own ? sensesOfForm(own.entry, base) : base
    const spelling = own?.headword.toLowerCase() === word.toLowerCase() ? own.headword : word
    return entry && { entry, spelling, phonetic: phoneticOf(word, result) }
  } catch {
    return null
  }
}

function examplesOf({ x }: DictEntry, { pos }: PosGroup): ExampleItem[] {
  if (typeof x !== 'string') return x?.filter((example) => example.pos === pos) ?? []
  return splitTextExamples(x)
    .filter(({ en, zh }) => en || zh)
    .map(({ en, zh }) => ({ pos: '', d: en, en, zh }))
}

function firstExampleSentence(examples: DictEntry['x']): string {
  if (typeof examples !== 'string') return examples?.find(({ en }) => en?.trim())?.en ?? ''
  return splitTextExamples(examples)[0]!.en
}
