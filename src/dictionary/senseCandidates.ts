import { DICTIONARY_BOOK_ID, DICTIONARY_BOOK_TITLE, type StagedWord } from '../db/schema'
import { addStagedWord, normalizeWord } from '../db/words/stagedWords'
import type { DictEntry, ExampleItem } from './dictionaryClient'
import { definitionsByPos, isInflectionOnly, type PosGroup, splitTextExamples } from './glossLines'

/** What the dictionary offers for a card, by part of speech. */
export interface SenseCandidateGroup extends PosGroup {
  examples: ExampleItem[]
}

/** On demand, since the database module brings this one into the first paint. */
const loadClient = () => import('./dictionaryClient')

/** The senses of a word and its phonetic; without a usable dictionary there are none. */
export async function lookupWordWithPhonetic(
  word: string,
): Promise<{ candidates: SenseCandidateGroup[]; phonetic?: string }> {
  if (!(await openDictionary())) return { candidates: [] }
  const { entry, groups } = await lookupSenseGroups(word)
  return { candidates: groups, ...(entry?.p && { phonetic: entry.p }) }
}

export async function lookupSenseCandidates(word: string): Promise<SenseCandidateGroup[]> {
  return (await lookupWordWithPhonetic(word)).candidates
}

/** The senses of many saved words, by their ids; words that the dictionary lacks are left out. */
export async function prefetchCandidates(
  words: Pick<StagedWord, 'id' | 'word'>[],
  onProgress?: (done: number, total: number) => void,
): Promise<Map<number, SenseCandidateGroup[]>> {
  const candidates = new Map<number, SenseCandidateGroup[]>()
  if (!words.length) return candidates
  if (!(await openDictionary())) {
    onProgress?.(words.length, words.length)
    return candidates
  }
  const known = new Map<string, SenseCandidateGroup[]>()
  for (const [i, { id, word }] of words.entries()) {
    if (!id) continue
    const groups = known.get(word) ?? (await lookupSenseGroups(word)).groups
    known.set(word, groups)
    if (groups.length) candidates.set(id, groups)
    onProgress?.(i + 1, words.length)
  }
  return candidates
}

async function lookupSenseGroups(
  word: string,
): Promise<{ entry: DictEntry | null; groups: SenseCandidateGroup[] }> {
  const entry = await lookupEntry(word)
  if (!entry) return { entry, groups: [] }
  const groups = definitionsByPos(entry)
  return {
    entry,
    groups: groups.map((group) => ({ ...group, examples: examplesOf(entry, group) })),
  }
}

/** Saves a word with what the dictionary says; null when it has no entry of its own. */
export async function addStagedWordFromDictionary(text: string): Promise<number | null> {
  const word = normalizeWord(text)
  if (!word || !(await openDictionary())) return null
  const entry = await lookupEntry(word)
  if (!entry) return null
  const groups = definitionsByPos(entry)
  const senses = groups
    .map(({ pos, definitions }) => ({ pos, text: definitions[0] ?? '' }))
    .filter((sense) => sense.text.trim())
  return addStagedWord({
    word,
    bookId: DICTIONARY_BOOK_ID,
    bookTitle: DICTIONARY_BOOK_TITLE,
    cfi: '',
    exampleSentence: firstExampleSentence(entry.x),
    phonetic: entry.p ?? '',
    pos: groups[0]?.pos ?? entry.pos ?? '',
    definition: senses.length ? JSON.stringify(senses) : (entry.t ?? ''),
    meaning: '',
  })
}

/** Waits for the dictionary; false when it cannot be used. */
async function openDictionary(): Promise<boolean> {
  const client = await loadClient().catch(() => undefined)
  if (!client) return false
  if (!client.isDictReady()) await client.ensureDictReady()
  return client.isDictReady()
}

/** The entry that a card can be made from: one that only names another word's form is none. */
async function lookupEntry(word: string): Promise<DictEntry | null> {
  try {
    const { primary } = await (await loadClient()).lookupWord(word)
    return primary && !isInflectionOnly(primary) ? primary : null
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
