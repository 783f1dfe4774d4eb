import { db } from '../schema'
import { addWordLink } from './wordLinks'

export function deleteStagedWord(id: number): Promise<void> {
  return deleteStagedWords([id])
}

/**
 * Deletes staged words with their notes and links. A link shows at both of its ends, so the word at
 * the other end keeps it, as a link to a plain word.
 */
export async function deleteStagedWords(ids: number[]): Promise<void> {
  if (!ids.length) return
  await db.transaction('rw', db.stagedWords, db.wordLinkItems, db.wordNoteItems, async () => {
    const deleted = await db.stagedWords.bulkGet(ids)
    const words = new Map(deleted.map((saved, at) => [ids[at], saved?.word ?? '']))
    await db.stagedWords.bulkDelete(ids)
    await db.wordNoteItems.bulkDelete(ids)
    await db.wordLinkItems.where('toId').anyOf(ids).modify({ toId: null })
    const links = await db.wordLinkItems.where('stagedWordId').anyOf(ids).toArray()
    await db.wordLinkItems.bulkDelete(links.map(({ id }) => id))
    for (const { stagedWordId, toId, type } of links) {
      if (toId != null) await addWordLink(toId, words.get(stagedWordId)!, type)
    }
  })
}
