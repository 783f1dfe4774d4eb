import { db } from '../schema'
import { distinctIds, recordsOfWords } from './wordLinks'

export async function getWordNote(stagedWordId: number): Promise<string> {
  return (await db.wordNoteItems.get(stagedWordId))?.content ?? ''
}

/** Stores a staged word's note; a blank one deletes it. */
export async function saveWordNote(stagedWordId: number, content: string): Promise<void> {
  if (!content.trim()) return db.wordNoteItems.delete(stagedWordId)
  await db.wordNoteItems.put({ stagedWordId, content, updatedAt: Date.now() })
}

/** The notes of those words that have one. */
export async function getWordNotesMap(stagedWordIds: number[]): Promise<Map<number, string>> {
  const notes = await recordsOfWords(db.wordNoteItems, 'stagedWordId', distinctIds(stagedWordIds))
  return new Map(notes.map((note) => [note.stagedWordId, note.content]))
}
