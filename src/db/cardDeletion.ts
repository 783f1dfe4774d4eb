import { cardIdsOfDecks } from './cards'
import { isMasteredRevlog } from './days'
import { ensureArchivedDeck, getDescendantDeckIds } from './decks'
import { CardQueue, CardType, db, type RevlogEntry } from './schema'
import { deleteStagedWords } from './stagedWordDeletion'

/** Card ids per query of the review log. */
const DELETE_BATCH = 500

/** Everything that a deletion of cards may change. */
const affectedTables = [
  db.cards,
  db.decks,
  db.revlogs,
  db.stagedWords,
  db.wordLinkItems,
  db.wordNoteItems,
]

export function deleteCard(id: number): Promise<void> {
  return deleteCards([id])
}

/** Deletes cards; the mastered ones are moved to the hidden archive with their review log. */
export async function deleteCards(ids: number[]): Promise<void> {
  if (!ids.length) return
  await db.transaction('rw', affectedTables, () => archiveOrDelete(ids))
}

/** Deletes a deck with all decks below it and their cards. */
export function deleteDeck(id: number): Promise<void> {
  return db.transaction('rw', affectedTables, async () => {
    const deckIds = [id, ...(await getDescendantDeckIds(id))]
    await archiveOrDelete(await cardIdsOfDecks(deckIds))
    await db.decks.bulkDelete(deckIds)
  })
}

async function archiveOrDelete(ids: number[]): Promise<void> {
  const mastered = await findMastered(ids)
  await archiveCards([...mastered])
  await removeCards(ids.filter((id) => !mastered.has(id)))
}

/** Unlike for the daily counts, a rating through an article decides here too. */
async function findMastered(ids: number[]): Promise<Set<number>> {
  const lastLogs = new Map<number, RevlogEntry>()
  for (const batch of batchesOf(ids)) {
    await db.revlogs
      .where('cardId')
      .anyOf(batch)
      .each((log) => {
        const last = lastLogs.get(log.cardId)
        if (!last || log.reviewAt > last.reviewAt) lastLogs.set(log.cardId, log)
      })
  }
  return new Set(ids.filter((id) => isMasteredRevlog(lastLogs.get(id))))
}

async function archiveCards(ids: number[]): Promise<void> {
  if (!ids.length) return
  const changes = {
    deckId: await ensureArchivedDeck(),
    nextReviewAt: -1,
    type: CardType.Review,
    queue: CardQueue.Review,
  }
  await db.cards.bulkUpdate(ids.map((key) => ({ key, changes })))
  await deleteStagedWords(await db.stagedWords.where('cardId').anyOf(ids).primaryKeys())
}

async function removeCards(ids: number[]): Promise<void> {
  await db.cards.bulkDelete(ids)
  await db.stagedWords.where('cardId').anyOf(ids).modify({ cardId: null })
  for (const batch of batchesOf(ids)) await db.revlogs.where('cardId').anyOf(batch).delete()
}

function batchesOf(ids: number[]): number[][] {
  const batches: number[][] = []
  for (let start = 0; start < ids.length; start += DELETE_BATCH) {
    batches.push(ids.slice(start, start + DELETE_BATCH))
  }
  return batches
}
