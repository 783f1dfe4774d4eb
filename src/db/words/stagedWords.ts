import { collapseLower } from '../../utils/text/foldText'
import { parseStoredDefinitions } from '../cards/cardBack'
import { type CardDefinition, type ContextSnapshot, db, type StagedWord } from '../schema'

export type NewStagedWord = Omit<StagedWord, 'id' | 'createdAt'>

/** A word to mark in a book's pages. */
interface WordMarkEntry {
  /** The form that stood in the text, else the staged word. */
  word: string
  /** How often it was looked up in this book. */
  count: number
  /** Where it was saved. */
  cfis: string[]
}

/** The form in which staged words, linked words and notes on them are compared. */
export const normalizeWord = collapseLower

export function normalizeSentence(sentence: string | null | undefined): string {
  return collapseLower(sentence ?? '')
}

/** What the word means in its sentence; a sentence that was saved by itself has none. */
export function stagedDefinitions(word: StagedWord): CardDefinition[] {
  return isSentenceAlone(word) ? [] : parseStoredDefinitions(word.definition)
}

/** Whether the pages of its book mark the word; for a sentence saved by itself only on request. */
export function isMarkedInReader(word: StagedWord): boolean {
  return word.highlightInReader ?? !isSentenceAlone(word)
}

/** Whether a sentence was saved by itself; former versions stored it as its own definition. */
export function isSentenceAlone(saved: NewStagedWord): boolean {
  const { definition, exampleSentence, highlightInReader } = saved
  return definition ? definition === exampleSentence : highlightInReader === false
}

export async function addStagedWord(word: NewStagedWord): Promise<number> {
  return (await upsertStagedWord(word)).id
}

/** Saves a word unless the book's sentence has it already; a record that exists stays as it is. */
export function upsertStagedWord(word: NewStagedWord): Promise<{ id: number; created: boolean }> {
  const sentence = normalizeSentence(word.exampleSentence)
  return db.transaction('rw', db.stagedWords, async () => {
    const known = await wordsLike(word.word)
      .filter(
        (saved) =>
          saved.bookId === word.bookId &&
          normalizeSentence(saved.exampleSentence) === sentence &&
          isSentenceAlone(saved) === isSentenceAlone(word),
      )
      .first()
    if (known) return { id: known.id, created: false }
    return { id: await db.stagedWords.add({ ...word, createdAt: Date.now() }), created: true }
  })
}

export async function updateStagedWordSnapshot(
  id: number,
  snapshot: Partial<ContextSnapshot>,
): Promise<void> {
  await db.stagedWords.update(id, snapshot)
}

/** Shows or hides a word's marks in a book and returns the number of records changed. */
export function setHighlightInReaderForWord(
  bookId: number,
  word: string,
  highlightInReader: boolean,
): Promise<number> {
  return wordsLike(word)
    .filter((saved) => saved.bookId === bookId)
    .modify({ highlightInReader })
}

/** Where else the word was saved, newest first; the sentence at hand is left out. */
export async function getStagedWordHistory(
  spellings: string[],
  bookId: number,
  sentence: string,
  scope: 'all' | 'book' = 'all',
  cfi?: string,
): Promise<StagedWord[]> {
  const current = normalizeSentence(sentence)
  const saved = await db.stagedWords.where('word').anyOfIgnoreCase(spellings).toArray()
  return saved
    .filter((other) => {
      if (other.bookId !== bookId) return scope === 'all'
      if (normalizeSentence(other.exampleSentence) !== current) return true
      // The same sentence can stand in a book twice.
      return Boolean(cfi && other.cfi && cfi !== other.cfi)
    })
    .sort(newestFirst)
}

/** Every place in its book where the word was saved, itself included, oldest first. */
export function getStagedWordSiblings({ word, bookId }: StagedWord): Promise<StagedWord[]> {
  return wordsLike(word)
    .filter((saved) => saved.bookId === bookId)
    .sortBy('createdAt')
}

/** Letter case doesn't count. */
export function getStagedWordsByPrefix(prefix: string, limit: number): Promise<StagedWord[]> {
  return db.stagedWords.where('word').startsWithIgnoreCase(prefix).limit(limit).toArray()
}

/** Letter case doesn't count. */
export async function getNewestStagedWord(word: string): Promise<StagedWord | undefined> {
  return (await wordsLike(word).toArray()).sort(newestFirst)[0]
}

/** The words that still exist, by their ids. */
export async function getStagedWordTexts(ids: number[]): Promise<Map<number, string>> {
  const saved = await db.stagedWords.bulkGet([...new Set(ids)])
  return new Map(saved.flatMap((word) => (word ? [[word.id, word.word]] : [])))
}

export function getStagedWordsPaged(offset: number, limit: number): Promise<StagedWord[]> {
  return db.stagedWords.orderBy('createdAt').reverse().offset(offset).limit(limit).toArray()
}

/** The words to mark in a book, each once. */
export async function getStagedWordsWithCounts(bookId: number): Promise<WordMarkEntry[]> {
  const saved = await db.stagedWords.where('bookId').equals(bookId).toArray()
  const entries = new Map<string, WordMarkEntry>()
  for (const { word, inflection, cfi } of saved.filter(isMarkedInReader)) {
    const key = (inflection || word).toLowerCase().trim()
    const entry = entries.get(key) ?? { word: key, count: 0, cfis: [] }
    if (cfi) entry.cfis.push(cfi)
    entries.set(key, entry)
  }
  const marked = [...entries.values()]
  const lookups = await db.wordLookups.bulkGet(marked.map(({ word }) => [word, bookId]))
  return marked.map((entry, i) => ({ ...entry, count: lookups[i]?.count ?? 0 }))
}

export function newestFirst(a: StagedWord, b: StagedWord): number {
  return b.createdAt - a.createdAt || b.id - a.id
}

/** A word can be saved as "monday" and as "Monday". */
function wordsLike(word: string) {
  return db.stagedWords.where('word').equalsIgnoreCase(word)
}
