import { db } from '../schema'

export function deleteStagedWord(id: number): Promise<void> {
  return deleteStagedWords([id])
}

/** Deletes staged words with their notes and their links in both directions. */
export async function deleteStagedWords(ids: number[]): Promise<void> {
  if (!ids.length) return
  await db.transaction('rw', db.stagedWords, db.wordLinkItems, db.wordNoteItems, async () => {
    await db.stagedWords.bulkDelete(ids)
    await db.wordNoteItems.bulkDelete(ids)
    await db.wordLinkItems.where('stagedWordId').anyOf(ids).delete()
    await db.wordLinkItems.where('toId').anyOf(ids).delete()
  })
}
