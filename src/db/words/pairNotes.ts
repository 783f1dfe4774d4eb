import { db, type WordPairNote } from '../schema'
import { getStagedWordTexts, normalizeWord } from './stagedWords'

/** Two words joined by a link type, in either order. */
interface LinkedPair {
  a: string
  b: string
  type: string
}

/** The same two words for both orders: compared as staged words are, the smaller one first. */
function wordPairKey(a: string, b: string): [string, string] {
  const [first, second] = [normalizeWord(a), normalizeWord(b)]
  return first <= second ? [first, second] : [second, first]
}

export function pairKeyString(a: string, b: string, type: string): string {
  return [...wordPairKey(a, b), type].join('\0')
}

/** Stores the note on a linked pair; a blank one deletes it. */
export async function saveWordPairNote(
  a: string,
  b: string,
  type: string,
  content: string,
): Promise<void> {
  if (!content.trim()) return deleteWordPairNote(a, b, type)
  const [wordA, wordB] = wordPairKey(a, b)
  if (!wordA || !wordB) return
  await db.wordPairNotes.put({ wordA, wordB, type, content, updatedAt: Date.now() })
}

async function deleteWordPairNote(a: string, b: string, type: string): Promise<void> {
  await db.wordPairNotes.delete([...wordPairKey(a, b), type])
}

/** The notes that exist, by `pairKeyString`. */
export async function getWordPairNotesMap(pairs: LinkedPair[]): Promise<Map<string, string>> {
  const keys = new Map<string, [string, string, string]>()
  for (const { a, b, type } of pairs) {
    const [first, second] = wordPairKey(a, b)
    if (first && second) keys.set(pairKeyString(a, b, type), [first, second, type])
  }
  const notes = await db.wordPairNotes.bulkGet([...keys.values()])
  return new Map(
    notes.filter((note) => note !== undefined).map((note) => [keyOf(note), note.content]),
  )
}

/** Whether a link of this type still joins two words, from either side. */
async function pairHasRemainingLinks(a: string, b: string, type: string): Promise<boolean> {
  const [first, second] = wordPairKey(a, b)
  if (!first || !second) return false
  const links = await db.wordLinkItems.filter((link) => link.type === type).toArray()
  const ids = links.flatMap(({ stagedWordId, toId }) => [stagedWordId, toId ?? stagedWordId])
  const wordOf = await getStagedWordTexts(ids)
  return links.some(({ stagedWordId, linkedWord, toId }) => {
    const source = wordOf.get(stagedWordId) ?? ''
    const target = toId == null ? linkedWord : (wordOf.get(toId) ?? '')
    return pairKeyString(source, target, type) === pairKeyString(a, b, type)
  })
}

/** Deletes the note on a pair that no link of this type joins any more. */
export function cascadeDeletePairNote(a: string, b: string, type: string): Promise<void> {
  return db.transaction('rw', db.wordLinkItems, db.stagedWords, db.wordPairNotes, async () => {
    if (!(await pairHasRemainingLinks(a, b, type))) await deleteWordPairNote(a, b, type)
  })
}

function keyOf({ wordA, wordB, type }: WordPairNote): string {
  return pairKeyString(wordA, wordB, type)
}
