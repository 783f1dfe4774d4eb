import Dexie from 'dexie'
import { expireFrontCopy } from '../copy/copyDatabase'
import { getDescendantDeckIds } from '../decks/decks'
import {
  type Card,
  CardQueue,
  CardType,
  db,
  type RevlogEntry,
  type SchedulingFields,
} from '../schema'

export interface CardPage {
  cards: Card[]
  hasMore: boolean
  /** The cursor for the next page. */
  lastId: number | null
}

export interface CardDetail {
  card: Card | null
  stats: CardRatingStats | null
  history: Pick<RevlogEntry, 'id' | 'reviewAt' | 'ease'>[]
}

export interface CardRatingStats {
  again: number
  hard: number
  good: number
  easy: number
  total: number
  againRate: number
  lastReviewAt: number
  /** Ratings "again" since the last other one. */
  consecutiveAgain: number
}

/** The schedule of a card that was never rated. */
export const UNSTUDIED: SchedulingFields = {
  type: CardType.New,
  queue: CardQueue.New,
  interval: 0,
  repetitions: 0,
  lapses: 0,
  easeFactor: 2.5,
  stability: 0,
  difficulty: 5,
  learnStep: 0,
  originalInterval: 0,
  lastReviewAt: 0,
  nextReviewAt: 0,
}

/** The place behind every new card that waits to be introduced. */
export async function nextNewCardOrder(): Promise<number> {
  const last = await db.cards
    .where('[type+randomOrder]')
    .between([CardType.New, Dexie.minKey], [CardType.New, Number.MAX_SAFE_INTEGER])
    .last()
  return last ? last.randomOrder + 1 : 0
}

type NewCard = Pick<Card, 'front' | 'back'> & Partial<Omit<Card, 'id' | 'deckId'>>

/** Adds new cards behind all other new ones, in this order, and returns their ids. */
export function addCards(deckId: number, cards: NewCard[]): Promise<number[]> {
  return db.transaction('rw', db.cards, async () => {
    const firstOrder = await nextNewCardOrder()
    const records = cards.map((card, i) => ({
      deckId,
      ...UNSTUDIED,
      randomOrder: firstOrder + i,
      ...card,
      createdAt: card.createdAt ?? Date.now(),
    }))
    return db.cards.bulkAdd(records, { allKeys: true })
  })
}

export async function addCard(
  deckId: number,
  front: string,
  back: string,
  extra: Partial<Omit<Card, 'id' | 'deckId' | 'front' | 'back'>> = {},
): Promise<number> {
  const [id] = await addCards(deckId, [{ front, back, ...extra }])
  return id!
}

type CardText = Partial<Omit<Card, 'id' | keyof SchedulingFields>>

/**
 * Changes a card's text as the user wants it, and resolves with all that was written: the time of the
 * edit tells a restore which device has the latest text.
 */
export async function editCard(id: number, changes: CardText): Promise<Partial<Card>> {
  const written = { ...changes, editedAt: Date.now() }
  await amendCard(id, written)
  return written
}

/** For what the app itself adds to a card's text: it must not win over the user's edit on another device. */
export async function amendCard(id: number, changes: CardText): Promise<void> {
  await db.transaction('rw', db.cards, async () => {
    await db.cards.update(id, changes)
    if (changes.front !== undefined) await expireFrontCopy()
  })
}

/** The cards of a deck and of all decks below it, newest first. */
export async function getCardsByDeckPaginated(
  deckId: number,
  cursor?: number | null,
  pageSize = 100,
): Promise<CardPage> {
  const ids = await getCardIdsOfDeck(deckId)
  const older = cursor == null ? ids : ids.filter((id) => id < cursor)
  older.sort((a, b) => b - a)
  const page = await db.cards.bulkGet(older.slice(0, pageSize))
  const cards = page.filter((card) => card !== undefined)
  return { cards, hasMore: older.length > pageSize, lastId: cards.at(-1)?.id ?? null }
}

/** With those of all decks below it. */
export async function getCardIdsOfDeck(deckId: number): Promise<number[]> {
  return cardIdsOfDecks([deckId, ...(await getDescendantDeckIds(deckId))])
}

export async function cardIdsOfDecks(deckIds: number[]): Promise<number[]> {
  const ids = deckIds.map((deckId) => db.cards.where('deckId').equals(deckId).primaryKeys())
  return (await Promise.all(ids)).flat()
}

/** Those of the cards that lie in the decks, told by keys alone: reading a card takes far longer. */
export async function pickCardsOfDecks(cardIds: number[], deckIds: number[]): Promise<number[]> {
  const inDecks = new Set(await cardIdsOfDecks(deckIds))
  return cardIds.filter((id) => inDecks.has(id))
}

/** A card with what its review log tells; null without a usable id. */
export async function fetchCardDetail(cardId?: number | null): Promise<CardDetail | null> {
  if (!cardId || typeof cardId !== 'number') return null
  const card = await db.cards.get(cardId)
  if (!card) return { card: null, stats: null, history: [] }
  const logs = await db.revlogs.where('cardId').equals(cardId).toArray()
  logs.sort((a, b) => a.reviewAt - b.reviewAt || a.id - b.id)
  return {
    card,
    stats: ratingStatsOf(logs),
    history: logs.map(({ id, reviewAt, ease }) => ({ id, reviewAt, ease })),
  }
}

function ratingStatsOf(logs: RevlogEntry[]): CardRatingStats {
  const countOf = (ease: number) => logs.filter((log) => log.ease === ease).length
  const [again, hard, good, easy] = [countOf(0), countOf(2), countOf(3), countOf(5)] as const
  const total = again + hard + good + easy
  const lastOther = logs.findLastIndex(({ ease }) => ease !== 0)
  return {
    again,
    hard,
    good,
    easy,
    total,
    againRate: total ? again / total : 0,
    lastReviewAt: logs.at(-1)?.reviewAt ?? 0,
    consecutiveAgain: logs.length - 1 - lastOther,
  }
}

/** What tells that a pack's card is here already: its note's guid, "#" and its ordinal. */
export async function readImportedCardKeys(): Promise<Set<string>> {
  const guids = await db.cards.where('guid').above('').keys()
  return new Set(guids.map((guid) => packCardKey(String(guid))))
}

/** Early imports stored the bare guid for a note's first card; its pack now adds the ordinal. */
export function packCardKey(guid: string): string {
  return guid.includes('#') ? guid : `${guid}#0`
}
