import { collectMediaRefs } from '../../utils/markup/mediaNames'
import { dueTimeAfter, isMasteredRevlog } from '../days'
import { ARCHIVED_DECK_NAME, ensureArchivedDeck, getDescendantDeckIds } from '../decks/decks'
import { deleteUnnamedFiles, inImportQueue } from '../packMedia'
import { type Card, CardQueue, CardType, type Deck, db, type RevlogEntry } from '../schema'
import { keepDeletedReviews } from '../study/deletedStudy'
import { ReviewDayCounter } from '../study/reviewDays'
import { cardIdsOfDecks, packCardKey } from './cards'

/** Cards whose review log is read at once. */
const DELETE_BATCH = 500

/** Everything that a deletion of cards may change. */
const affectedTables = [db.cards, db.decks, db.revlogs, db.settings, db.stagedWords]

export function deleteCard(id: number): Promise<void> {
  return deleteCards([id])
}

/**
 * Deletes cards; the mastered ones are moved to the hidden archive with their review log. Staged words
 * stay, and those of hidden cards keep their card, so that no new one is offered for them.
 */
export async function deleteCards(ids: number[]): Promise<void> {
  if (!ids.length) return
  await db.transaction('rw', affectedTables, async () => archiveOrDelete(ids, true))
}

/** Whether deleting the card would only hide it. */
export async function wouldArchiveCard(id: number): Promise<boolean> {
  return isMasteredRevlog(lastOf(await logsOf(id)))
}

/** Deletes a deck with all decks below it, their cards and, soon after, the files of pack cards. */
export async function deleteDeck(id: number): Promise<void> {
  const files = await db.transaction('rw', affectedTables, async () => {
    const deckIds = [id, ...(await getDescendantDeckIds(id))]
    const cardIds = await cardIdsOfDecks(deckIds)
    const named = await filesOfPackCards(cardIds)
    await archiveOrDelete(cardIds, false)
    await db.decks.bulkDelete(deckIds)
    return named
  })
  if (files.size === 0) return
  inImportQueue(() => deleteUnnamedFiles(files)).catch((error) => {
    console.warn('[deleteDeck] The files of the cards were not deleted:', error)
  })
}

/** The cards from packs that were hidden together with their deck, by `packCardKey`. */
export async function getCardsHiddenWithDeck(): Promise<Map<string, Card>> {
  const archive = await db.decks.where({ name: ARCHIVED_DECK_NAME }).first()
  const hidden = archive ? await db.cards.where({ deckId: archive.id }).toArray() : []
  const returning = hidden.filter(({ guid, deletedAlone }) => guid && !deletedAlone)
  return new Map(returning.map((card) => [packCardKey(card.guid!), card]))
}

/**
 * A card that is older than its deck was in one of the same name that has been deleted since: the card
 * was hidden with it.
 */
export function wasInFormerDeck({ createdAt }: Partial<Card>, deck?: Deck): boolean {
  return !!createdAt && !!deck && createdAt < deck.createdAt
}

/** Takes hidden cards into a deck again, each with the schedule that it had. */
export async function returnHiddenCards(cards: Card[], deckId: number): Promise<void> {
  const changesTo = (card: Card) => ({ deckId, nextReviewAt: dueTimeOfHidden(card) })
  await db.cards.bulkUpdate(cards.map((card) => ({ key: card.id, changes: changesTo(card) })))
}

/** Hiding a card changes nothing else of its schedule. */
export function dueTimeOfHidden({ interval, lastReviewAt }: Card): number {
  return dueTimeAfter(interval, lastReviewAt)
}

async function filesOfPackCards(cardIds: number[]): Promise<Set<string>> {
  const files = new Set<string>()
  for (let start = 0; start < cardIds.length; start += DELETE_BATCH) {
    const cards = await db.cards.bulkGet(cardIds.slice(start, start + DELETE_BATCH))
    const fromPacks = cards.filter((card) => card?.guid !== undefined) as Card[]
    for (const name of collectMediaRefs(fromPacks)) files.add(name)
  }
  return files
}

async function archiveOrDelete(ids: number[], deletedAlone: boolean): Promise<void> {
  const mastered: number[] = []
  const others: number[] = []
  const days = new ReviewDayCounter()
  const reviewTimes: number[] = []
  for (let start = 0; start < ids.length; start += DELETE_BATCH) {
    const staleLogs: number[] = []
    const batch = ids.slice(start, start + DELETE_BATCH)
    const logsByCard = await Promise.all(batch.map(logsOf))
    batch.forEach((id, index) => {
      const logs = logsByCard[index]!
      if (isMasteredRevlog(lastOf(logs))) {
        mastered.push(id)
      } else {
        others.push(id)
        for (const log of logs) {
          staleLogs.push(log.id)
          days.add(log)
          if (log.source !== 'article') reviewTimes.push(log.reviewAt)
        }
      }
    })
    await db.revlogs.bulkDelete(staleLogs)
  }
  await keepDeletedReviews('reviews', reviewTimes)
  await keepDeletedReviews('learned', days.getLearnedTimes())
  if (mastered.length) await archiveCards(mastered, deletedAlone)
  await db.cards.bulkDelete(others)
  await db.stagedWords.where('cardId').anyOf(others).modify({ cardId: null })
}

async function archiveCards(ids: number[], deletedAlone: boolean): Promise<void> {
  const changes = {
    deckId: await ensureArchivedDeck(),
    nextReviewAt: -1,
    type: CardType.Review,
    queue: CardQueue.Review,
    deletedAlone: deletedAlone || undefined,
  }
  await db.cards.bulkUpdate(ids.map((key) => ({ key, changes })))
}

/** One query a card: a query for many cards would step through their entries one by one. */
function logsOf(cardId: number): Promise<RevlogEntry[]> {
  return db.revlogs.where('cardId').equals(cardId).toArray()
}

/** Unlike for the daily counts, a rating through an article decides here too. */
function lastOf(logs: RevlogEntry[]): RevlogEntry | undefined {
  let last: RevlogEntry | undefined
  for (const log of logs) {
    if (!last || log.reviewAt > last.reviewAt) last = log
  }
  return last
}
