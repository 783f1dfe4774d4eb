import {
  type Card,
  type Deck,
  db,
  type NewRecord,
  type RevlogEntry,
  UNSTUDIED,
} from '../../../db/database'
import {
  type BackupCardEntry,
  type BackupRevlogEntry,
  CARD_CONTENT_FIELDS,
  CARD_SCHEDULING_FIELDS,
  cardKeyOf,
  pickFields,
  REVLOG_FIELDS,
} from '../backupFormat'
import { addInChunks, type IdMap, type ReportStep, writeInChunks } from './restoreSteps'

/** The ways from a card of the backup to its id here. Only cards without a guid go by their front. */
interface CardIndex {
  byGuid: Map<string, number>
  byDeckId: Map<string, number>
  byDeckName: Map<string, number>
  byOldId: Map<number, number>
}

const UNNAMED_DECK = '未命名牌组'
const CARRIED_FIELDS = [...CARD_CONTENT_FIELDS, ...CARD_SCHEDULING_FIELDS]

/** Puts the backup's state onto the cards that are here, and adds the others. */
export async function restoreCards(
  entries: BackupCardEntry[],
  deckIds: IdMap,
  lastOwnCardId: number,
  report: ReportStep,
) {
  const [cards, decks] = await Promise.all([db.cards.toArray(), db.decks.toArray()])
  const cardsById = new Map(cards.map((card) => [card.id, card]))
  const decksByName = new Map(decks.map(({ id, name }) => [name, id]))
  const index = indexCards(cards, decks)

  report(72, '恢复卡片调度状态…')
  const updates: Card[] = []
  const additions: { entry: BackupCardEntry; card: NewRecord<Card> }[] = []
  const addedFronts = new Set<string>()
  for (const entry of entries) {
    const id = findCard(entry, index, deckIds)
    const match = id === undefined ? undefined : cardsById.get(id)
    if (match) index.byOldId.set(entry.oldId, match.id)
    if (match && match.id <= lastOwnCardId) {
      updates.push({ ...match, ...pickFields(entry, CARRIED_FIELDS) })
      continue
    }

    const deckName = entry.deckName || UNNAMED_DECK
    const deckId =
      deckIds.get(entry.deckId) ??
      decksByName.get(deckName) ??
      (await addDeck(deckName, decksByName))
    const fields = { ...pickFields(entry, CARRIED_FIELDS), deckId, front: entry.front ?? '' }
    const frontKey = cardKeyOf(String(deckId), fields.front)
    // A card that this restore took from a pack goes where the user had moved it, with their edits.
    if (match) updates.push({ ...match, ...fields })
    else if (entry.guid)
      additions.push({ entry, card: { ...blankCard(), ...fields, guid: entry.guid } })
    else if (!addedFronts.has(frontKey)) {
      addedFronts.add(frontKey)
      additions.push({ entry, card: { ...blankCard(), ...fields } })
    }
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

  const skippedCards = entries.length - updates.length - additions.length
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
    const cardId = byGuid.get(cardGuid) ?? byOldId.get(cardOldId) ?? byDeckName.get(cardKey)
    if (cardId === undefined) return []
    const log = { cardId, ...pickFields(entry, REVLOG_FIELDS) }
    return present.has(keyOf(log)) ? [] : [log]
  })
  await addInChunks(db.revlogs, missing, (done) =>
    report(85 + Math.round((5 * done) / missing.length), `恢复复习记录 ${done}/${missing.length}`),
  )
  return missing.length
}

function indexCards(cards: Card[], decks: Deck[]): CardIndex {
  const deckNames = new Map(decks.map(({ id, name }) => [id, name]))
  const index: CardIndex = {
    byGuid: new Map(),
    byDeckId: new Map(),
    byDeckName: new Map(),
    byOldId: new Map(),
  }
  for (const card of cards) addToIndex(index, card, deckNames.get(card.deckId))
  return index
}

function addToIndex(index: CardIndex, { id, guid, deckId, front }: Card, deckName?: string): void {
  if (guid) index.byGuid.set(guid, id)
  else {
    index.byDeckId.set(cardKeyOf(String(deckId), front), id)
    index.byDeckName.set(cardKeyOf(deckName, front), id)
  }
}

function findCard(entry: BackupCardEntry, index: CardIndex, deckIds: IdMap): number | undefined {
  if (entry.guid) return index.byGuid.get(entry.guid)
  const deckId = deckIds.get(entry.deckId)
  // The name only stands in for an unknown deck: the day decks of all books share their names.
  if (deckId !== undefined) return index.byDeckId.get(cardKeyOf(String(deckId), entry.front))
  return (
    index.byDeckName.get(cardKeyOf(entry.deckName, entry.front)) ??
    index.byDeckName.get(cardKeyOf(entry.deckName || UNNAMED_DECK, entry.front))
  )
}

async function addDeck(name: string, decksByName: Map<string, number>): Promise<number> {
  const id = await db.decks.add({ name, description: '', createdAt: Date.now(), source: 'import' })
  decksByName.set(name, id)
  return id
}

function blankCard() {
  return { ...UNSTUDIED, back: '', randomOrder: 0, createdAt: Date.now() }
}
