import { type Card, db, type NewRecord, type RevlogEntry, UNSTUDIED } from '../../../db/database'
import { type DeckIndex, indexDecks } from '../../../db/decks/deckPaths'
import {
  type BackupCardEntry,
  type BackupRevlogEntry,
  CARD_CONTENT_FIELDS,
  CARD_SCHEDULING_FIELDS,
  cardKeyOf,
  pickFields,
  REVLOG_FIELDS,
} from '../backupFormat'
import { matchCards, UNNAMED_DECK } from './matchCards'
import { addInChunks, type IdMap, type ReportStep, writeInChunks } from './restoreSteps'

/** Leads from a review's description of its card in the backup to that card's id on this device. */
interface CardIndex {
  byOldId: Map<number, number>
  byGuid: Map<string, number>
  /** Only cards without a guid. */
  byDeckName: Map<string, number>
}

const CARRIED_FIELDS = [...CARD_CONTENT_FIELDS, ...CARD_SCHEDULING_FIELDS]

/** Puts the backup's state onto the cards that are here, and adds the others. */
export async function restoreCards(
  entries: BackupCardEntry[],
  deckIds: IdMap,
  lastOwnCardId: number,
  report: ReportStep,
) {
  const [cards, decks] = await Promise.all([
    db.cards.toArray(),
    db.decks.toArray().then(indexDecks),
  ])
  const matches = matchCards(entries, cards, decks, deckIds)
  const index = indexCards(cards, decks)

  report(72, '恢复卡片调度状态…')
  const updates: Card[] = []
  const additions: { entry: BackupCardEntry; card: NewRecord<Card> }[] = []
  const firstOldIds = new Map<string, number>()
  const repeats: { oldId: number; firstOldId: number }[] = []
  for (const entry of entries) {
    const { oldId, guid, front, back, createdAt } = entry
    const match = matches.get(entry)
    const isOwn = match !== undefined && match.id <= lastOwnCardId
    const deckName = entry.deckName || UNNAMED_DECK
    // A card that this restore took from a pack goes where the user had moved it, with their edits.
    const deckId = isOwn
      ? match.deckId
      : (deckIds.get(entry.deckId) ??
        decks.byName.get(deckName)?.id ??
        (await addDeck(deckName, decks)))
    const fields = {
      ...pickFields(entry, CARRIED_FIELDS),
      deckId,
      front: isOwn ? match.front : (front ?? ''),
    }

    // Deck and front alone make no repeat: another back is another sense of the word.
    const content = guid ? undefined : JSON.stringify([deckId, front, back, createdAt])
    const firstOldId = content === undefined ? undefined : firstOldIds.get(content)
    if (content !== undefined && firstOldId === undefined) firstOldIds.set(content, oldId)

    if (match) {
      updates.push({ ...match, ...fields })
      index.byOldId.set(oldId, match.id)
    } else if (firstOldId !== undefined) repeats.push({ oldId, firstOldId })
    else additions.push({ entry, card: { ...blankCard(), ...fields, ...(guid && { guid }) } })
  }

  await writeInChunks(
    updates,
    (chunk) => db.cards.bulkPut(chunk),
    (done) =>
      report(72 + Math.round((8 * done) / updates.length), `恢复卡片 ${done}/${updates.length}`),
  )
  const addedIds = await addInChunks(
    db.cards,
    additions.map(({ card }) => card),
    (done) => report(80 + Math.floor((4 * done) / additions.length), `新建卡片 ${done} 张`),
  )
  for (const [at, { entry, card }] of additions.entries()) {
    addToIndex(index, { ...card, id: addedIds[at]! }, entry.deckName)
    index.byOldId.set(entry.oldId, addedIds[at]!)
  }
  for (const { oldId, firstOldId } of repeats)
    index.byOldId.set(oldId, index.byOldId.get(firstOldId)!)

  const skippedCards = repeats.length
  return {
    index,
    counts: { updatedCards: updates.length, insertedCards: additions.length, skippedCards },
  }
}

/** Adds the reviews that the device lacks and resolves with their number. */
export async function restoreReviews(
  entries: BackupRevlogEntry[],
  { byGuid, byOldId, byDeckName }: CardIndex,
  report: ReportStep,
): Promise<number> {
  const keyOf = ({ cardId, reviewAt, ease }: NewRecord<RevlogEntry>) =>
    `${cardId}:${reviewAt}:${ease}`
  const present = new Set((await db.revlogs.toArray()).map(keyOf))
  const missing = entries.flatMap((entry) => {
    const { cardGuid, cardOldId = Number.NaN, cardKey = '' } = entry
    const cardId = byOldId.get(cardOldId) ?? byGuid.get(cardGuid) ?? byDeckName.get(cardKey)
    if (cardId === undefined) return []
    const log = { cardId, ...pickFields(entry, REVLOG_FIELDS) }
    return present.has(keyOf(log)) ? [] : [log]
  })
  await addInChunks(db.revlogs, missing, (done) =>
    report(85 + Math.round((5 * done) / missing.length), `恢复复习记录 ${done}/${missing.length}`),
  )
  return missing.length
}

function indexCards(cards: Card[], decks: DeckIndex): CardIndex {
  const index: CardIndex = { byOldId: new Map(), byGuid: new Map(), byDeckName: new Map() }
  for (const card of cards) addToIndex(index, card, decks.byId.get(card.deckId)?.name)
  return index
}

function addToIndex(index: CardIndex, { id, guid, front }: Card, deckName?: string): void {
  if (guid) index.byGuid.set(guid, id)
  else index.byDeckName.set(cardKeyOf(deckName, front), id)
}

async function addDeck(name: string, { byName }: DeckIndex): Promise<number> {
  const deck = { name, description: '', createdAt: Date.now(), source: 'import' as const }
  const id = await db.decks.add({ ...deck })
  byName.set(name, { ...deck, id })
  return id
}

function blankCard() {
  return { ...UNSTUDIED, back: '', randomOrder: 0, createdAt: Date.now() }
}
