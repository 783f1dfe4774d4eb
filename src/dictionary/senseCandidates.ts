import { DICTIONARY_BOOK_ID, DICTIONARY_BOOK_TITLE, type StagedWord } from '../db/schema'
import { addStagedWord, normalizeWord } from '../db/words/stagedWords'
import { type DictEntry, ensureDictReady, lookupWord } from './dictionaryClient'
import { type SenseCandidateGroup, splitTextExamples } from './glossLines'
import { phoneticOf } from './phoneticOf'
import { wordMeaning } from './wordMeaning'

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
  return ((await ensureDictReady()) && (await lookUpAsWritten(word))) || { word, candidates: [] }
}

export async function lookupSenseCandidates(word: string): Promise<SenseCandidateGroup[]> {
  return (await lookupWordWithPhonetic(word)).candidates
}

type WordFromBook = Pick<StagedWord, 'id' | 'word' | 'inflection' | 'exampleSentence'>

/**
 * The senses of many staged words, by their ids; words that the dictionary lacks are left out. They
 * begin as the lookup panel did for the form in its sentence.
 */
export async function prefetchCandidates(
  words: WordFromBook[],
  onProgress?: (done: number, total: number) => void,
): Promise<Map<number, SenseCandidateGroup[]>> {
  const candidates = new Map<number, SenseCandidateGroup[]>()
  if (!words.length) return candidates
  if (!(await ensureDictReady())) {
    onProgress?.(words.length, words.length)
    return candidates
  }
  for (let from = 0; from < words.length; from += LOOKUPS_AT_ONCE) {
    const batch = words.slice(from, from + LOOKUPS_AT_ONCE)
    const lookups = batch.map((word) => (word.id ? lookUpFromBook(word) : null))
    for (const [i, { id }] of batch.entries()) {
      if (!id) continue
      const groups = (await lookups[i])?.candidates
      if (groups?.length) candidates.set(id, groups)
      onProgress?.(from + i + 1, words.length)
    }
  }
  return candidates
}

function lookUpFromBook(saved: WordFromBook): Promise<LookedUpWord | null> {
  // The sentence of a word that was never tapped is only an example of it.
  const sentence = saved.inflection ? saved.exampleSentence : ''
  return lookUpAsWritten(formInBook(saved), saved.word, sentence)
}

/** Forms are stored in small letters, which "Smith" and "Russians" aren't written in. */
function formInBook({ word, inflection }: WordFromBook): string {
  if (!inflection) return word
  return inflection.startsWith(word.toLowerCase())
    ? word + inflection.slice(word.length)
    : inflection
}

/** Saves a word with what the dictionary says; null when it has no senses for it. */
export async function addStagedWordFromDictionary(text: string): Promise<number | null> {
  const word = normalizeWord(text)
  const found = word && (await ensureDictReady()) ? await lookUpAsWritten(word) : null
  const groups = found?.candidates ?? []
  if (!found || groups.length === 0) return null
  return addStagedWord({
    word: found.word,
    bookId: DICTIONARY_BOOK_ID,
    bookTitle: DICTIONARY_BOOK_TITLE,
    cfi: '',
    exampleSentence: groups.flatMap(({ examples }) => examples).find(({ en }) => en)?.en ?? '',
    phonetic: found.phonetic ?? '',
    pos: groups[0]!.pos,
    definition: JSON.stringify(
      groups.map(({ pos, definitions }) => ({ pos, text: definitions[0] })),
    ),
    meaning: '',
  })
}

/**
 * A listed word stays as it was written: "went" has the senses of "go", but not its sound, and "stables"
 * are never 稳定的. Where the card teaches the headword, all senses of that follow.
 */
async function lookUpAsWritten(
  word: string,
  taught = word,
  sentence = '',
): Promise<LookedUpWord | null> {
  try {
    const result = await lookupWord(word)
    let meaning = wordMeaning(word, result, sentence)
    // Saved by a former version, "a thought" may have a card that teaches "think".
    if (sentence && meaning?.headword.toLowerCase() !== taught.toLowerCase()) {
      meaning = wordMeaning(word, result)
    }
    if (!meaning) return null
    const isHeadword = meaning.headword.toLowerCase() === word.toLowerCase()
    const phonetic = phoneticOf(word, result)
    return {
      word: isHeadword ? meaning.headword : word,
      candidates: withTextExamples(
        meaning.entry,
        taught === word ? meaning.formGroups : meaning.groups,
      ),
      ...(phonetic && { phonetic }),
    }
  } catch {
    return null
  }
}

/** Examples that are kept as one text belong to no sense. */
function withTextExamples({ x }: DictEntry, groups: SenseCandidateGroup[]): SenseCandidateGroup[] {
  if (typeof x !== 'string') return groups
  const examples = splitTextExamples(x).filter(({ en, zh }) => en || zh)
  return groups.map((group) => ({ ...group, examples }))
}
