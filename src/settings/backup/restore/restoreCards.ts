/*
 * Merges the cards and the review log of a backup into the device's tables. restoreCards comes
 * first: it joins each entry with its match, adds it as a new card or takes it for a repeat, and
 * notes in a CardIndex which id the entry's card has here. restoreReviews needs that finished
 * index to turn the card references of the backup's reviews into ids of this device. Progress runs
 * from 72 to 84 for the cards and from 85 to 90 for the reviews.
 */
import { expireCardCopy } from '../../../db/copy/copyDatabase'
import {
  ARCHIVED_DECK_NAME,
  type Card,
  db,
  type NewRecord,
  packCardKey,
  type RevlogEntry,
  UNSTUDIED,
  wasInFormerDeck,
} from '../../../db/database'
import { type DeckIndex, indexDecks } from '../../../db/decks/deckPaths'
import { formatCount, formatProgress } from '../../../utils/text/formatCount'
import {
  type BackupCardEntry,
  type BackupRevlogEntry,
  cardKeyOf,
  pickFields,
  REVLOG_FIELDS,
} from '../backupFormat'
import { fieldsOf, joinCard } from './joinCard'
import { matchCards } from './matchCards'
import type { MergedDecks } from './mergeDeckTree'
import { addInChunks, type ReportStep, withoutFutureTimes, writeInChunks } from './restoreSteps'

/** Leads from a review's description of its card in the backup to that card's id on this device. */
export interface CardIndex {
  /**
   * Holds every entry of the backup once restoreCards is done: matched, added and repeated ones.
   */
  byOldId: Map<number, number>
  /** The cards that the device lacked. */
  addedIds: Set<number | undefined>
  /**
   * Covers the device's earlier cards too, so a review can find its card even when its old id
   * leads nowhere.
   */
  byGuid: Map<string, number>
  /** Only cards without a guid. */
  byDeckName: Map<string, number>
}

/** What a card pack tells of its cards, by `packCardKey`. */
export type PackCards = ReadonlyMap<string, Partial<Card>>

const UNNAMED_DECK = '未命名牌组'

/** Adds the cards that the device lacks; of the others, those studied later in the backup win. */
export async function restoreCards(
  entries: BackupCardEntry[],
  { deckIds, addedIds: addedDecks, decksThere }: MergedDecks,
  packCards: PackCards,
  report: ReportStep,
) {
  const [cards, decks] = await Promise.all([
    db.cards.toArray(),
    db.decks.toArray().then(indexDecks),
  ])
  await expireCardCopy()
  // The name only stands in for an unknown deck: the day decks of all books share their names.
  const deckIdOf = (entry: BackupCardEntry) =>
    deckIds.get(entry.deckId) ?? decks.byName.get(entry.deckName || UNNAMED_DECK)?.id
  const matches = matchCards(entries, cards, deckIdOf)
  const index = indexCards(cards, decks)

  report(72, '恢复卡片调度状态…')
  const updates: Card[] = []
  const now = Date.now()
  const additions: { entry: BackupCardEntry; card: NewRecord<Card> }[] = []
  // The first entry with a given content, for entries without a guid. If old ids 5 and 9 agree in
  // deck, front, back and creation time and 9 has no match, 9 becomes a repeat of 5 and adds no
  // card.
  const firstOldIds = new Map<string, number>()
  const repeats: { oldId: number; firstOldId: number }[] = []
  for (const entry of entries) {
    const { oldId, guid, front, back, createdAt } = entry
    const stored = matches.get(entry)
    const match = stored && withoutFutureTimes(stored, now)
    // A known deck goes first, then the deck of the matched card. A deck is created only when both
    // are missing, since the new card needs one.
    const deckId =
      deckIdOf(entry) ?? match?.deckId ?? (await addDeck(entry.deckName || UNNAMED_DECK, decks))

    // Deck and front alone make no repeat: another back is another sense of the word.
    const content = guid ? undefined : JSON.stringify([deckId, front, back, createdAt])
    const firstOldId = content === undefined ? undefined : firstOldIds.get(content)
    // Matched entries are noted as well, so a later copy without a match leads to the card that
    // the first was joined with.
    if (content !== undefined && firstOldId === undefined) firstOldIds.set(content, oldId)

    if (match) {
      index.byOldId.set(oldId, match.id)
      const joined = joinCard(match, entry, {
        deckId,
        isHidden: decks.byId.get(match.deckId)?.name === ARCHIVED_DECK_NAME,
        isHiddenThere: entry.deckName === ARCHIVED_DECK_NAME,
        isDeckBack: addedDecks.has(deckId) || wasInFormerDeck(match, decks.byId.get(deckId)),
        isDeckGoneThere:
          !decksThere.has(match.deckId) || wasInFormerDeck(entry, decksThere.get(match.deckId)),
      })
      // Compares identity with the row as read, not with `match`: the write is spared only if
      // withoutFutureTimes and joinCard both hand the same object through.
      if (joined !== stored) updates.push(joined)
    } else if (firstOldId !== undefined) repeats.push({ oldId, firstOldId })
    else {
      const fromPack = guid ? packCards.get(packCardKey(guid)) : undefined
      // Later spreads win: the pack fills in over the blank defaults, the entry's own fields go
      // over the pack's, and the deck found here replaces any other.
      const card = {
        ...blankCard(),
        ...fromPack,
        ...fieldsOf(entry),
        deckId,
        ...(guid && { guid }),
      }
      additions.push({ entry, card })
    }
  }

  // Takes progress from 72 to 80: 100 of 400 cards give 72 + 2 = 74.
  await writeInChunks(
    updates,
    (chunk) => db.cards.bulkPut(chunk),
    (done) =>
      report(
        72 + Math.round((8 * done) / updates.length),
        `恢复卡片 ${formatProgress(done, updates.length)}`,
      ),
  )
  const addedIds = await addInChunks(
    db.cards,
    additions.map(({ card }) => card),
    (done) =>
      report(80 + Math.floor((4 * done) / additions.length), `新建卡片 ${formatCount(done)} 张`),
  )
  // Ids and additions are paired by position, so addInChunks has to return the ids in the order of
  // the cards it was given.
  for (const [at, { entry, card }] of additions.entries()) {
    addToIndex(index, { ...card, id: addedIds[at]! }, entry.deckName)
    index.byOldId.set(entry.oldId, addedIds[at]!)
    index.addedIds.add(addedIds[at])
  }
  // Has to wait for the additions: the first entry may be a new card whose id is known only after
  // the write. That entry is never a repeat itself, so its id is there.
  for (const { oldId, firstOldId } of repeats)
    index.byOldId.set(oldId, index.byOldId.get(firstOldId)!)

  const skippedCards = repeats.length
  return {
    index,
    counts: { updatedCards: updates.length, insertedCards: additions.length, skippedCards },
  }
}

/** The review log as it was before the restore, and what the restore has added. */
export interface JoinedLog {
  stored: RevlogEntry[]
  added: NewRecord<RevlogEntry>[]
}

/** Adds the reviews that the device lacks. */
export async function restoreReviews(
  entries: BackupRevlogEntry[],
  { byGuid, byOldId, byDeckName }: CardIndex,
  report: ReportStep,
): Promise<JoinedLog> {
  // Two reviews are the same if card, time and ease agree. The card id must be this device's: a
  // review of old card 7, now 42, at time 1000 with ease 3 becomes `42:1000:3`.
  const keyOf = ({ cardId, reviewAt, ease }: NewRecord<RevlogEntry>) =>
    `${cardId}:${reviewAt}:${ease}`
  const stored = await db.revlogs.toArray()
  const present = new Set(stored.map(keyOf))
  const added = entries.flatMap((entry) => {
    const { cardGuid, cardOldId = Number.NaN, cardKey = '' } = entry
    // From the most exact reference to the loosest: the old id names one entry of the backup,
    // while deck name and front may be shared by several cards.
    const cardId = byOldId.get(cardOldId) ?? byGuid.get(cardGuid) ?? byDeckName.get(cardKey)
    // A review whose card can't be found is left out, as it would belong to no card here.
    if (cardId === undefined) return []
    const log = { cardId, ...pickFields(entry, REVLOG_FIELDS) }
    return present.has(keyOf(log)) ? [] : [log]
  })
  await addInChunks(db.revlogs, added, (done) =>
    report(
      85 + Math.round((5 * done) / added.length),
      `恢复复习记录 ${formatProgress(done, added.length)}`,
    ),
  )
  return { stored, added }
}

function indexCards(cards: Card[], decks: DeckIndex): CardIndex {
  const index: CardIndex = {
    byOldId: new Map(),
    addedIds: new Set(),
    byGuid: new Map(),
    byDeckName: new Map(),
  }
  for (const card of cards) addToIndex(index, card, decks.byId.get(card.deckId)?.name)
  return index
}

/**
 * Puts a card into one of the two maps, never both. Where two cards share a key, the one added
 * later stays.
 */
function addToIndex(index: CardIndex, { id, guid, front }: Card, deckName?: string): void {
  if (guid) index.byGuid.set(guid, id)
  else index.byDeckName.set(cardKeyOf(deckName, front), id)
}

async function addDeck(name: string, { byName }: DeckIndex): Promise<number> {
  const deck = { name, description: '', createdAt: Date.now(), source: 'import' as const }
  const id = await db.decks.add({ ...deck })
  // Lets deckIdOf find the deck for the next entries of this name; otherwise each could create its
  // own.
  byName.set(name, { ...deck, id })
  return id
}

function blankCard() {
  return { ...UNSTUDIED, front: '', back: '', randomOrder: 0, createdAt: Date.now() }
}
