import { cardIdsOfDecks, pickCardsOfDecks } from '../cards/cards'
import { createRootResolver } from '../decks/deckPaths'
import { type Card, CardType, type Deck, db } from '../schema'
import { getNewCardDeckOrder } from '../settings'

export const NEW_CARD_PAGE_SIZE = 50

/** The new cards of every book root, as they were when the day's study was prepared. */
export interface NewCardIndex {
  /** Card ids in the order of introduction; a root without new cards has no entry. */
  byRoot: Map<number, number[]>
  total: number
  /** Creation time of each root's first new card. */
  firstNewAt: Map<number, number>
}

interface BookNewCardPlan {
  orderedBookIds: number[]
  /** The book that feeds new cards now. */
  currentBookId: number | null
  newCardCount: number
  newCardIndex: NewCardIndex
}

/** New cards of these decks that come after the cursor, a card's `randomOrder` (-1 for the start). */
export async function fetchNewCardPage(
  deckIds: number[],
  cursor: number,
  limit = NEW_CARD_PAGE_SIZE,
): Promise<Card[]> {
  if (deckIds.length === 0 || limit <= 0) return []
  const inScope = new Set(deckIds)
  const page = await newCardsAfter(cursor).limit(limit).toArray()
  if (page.every((card) => inScope.has(card.deckId))) return page
  // Cards of other decks stand between: keys tell which ones to pass over without reading them.
  const ids = await newCardIdsAfter(deckIds, cursor)
  return existing(await db.cards.bulkGet(ids.slice(0, limit)))
}

/** Counts such cards up to the limit. */
export async function countNewCardsAfter(
  deckIds: number[],
  cursor: number,
  limit: number,
): Promise<number> {
  if (limit <= 0) return 0
  return Math.min(limit, (await newCardIdsAfter(deckIds, cursor)).length)
}

export async function buildNewCardIndex(
  decks: Deck[],
  rootIds: readonly number[],
): Promise<NewCardIndex> {
  const index: NewCardIndex = { byRoot: new Map(), total: 0, firstNewAt: new Map() }
  if (rootIds.length === 0) return index

  const roots = new Set(rootIds)
  const rootOf = createRootResolver(decks)
  for (const { id, deckId } of await locateNewCards()) {
    const root = rootOf(deckId)
    if (!roots.has(root)) continue
    const ids = index.byRoot.get(root)
    if (ids) ids.push(id)
    else index.byRoot.set(root, [id])
    index.total += 1
  }

  const firstCards = await db.cards.bulkGet([...index.byRoot.values()].map((ids) => ids[0]!))
  for (const card of existing(firstCards)) index.firstNewAt.set(rootOf(card.deckId), card.createdAt)
  return index
}

export async function fetchNewCardPageFromIndex(
  index: NewCardIndex,
  rootId: number,
  offset: number,
  limit = NEW_CARD_PAGE_SIZE,
): Promise<Card[]> {
  const ids = index.byRoot.get(rootId)?.slice(offset, offset + limit) ?? []
  const cards = existing(await db.cards.bulkGet(ids))
  // An article may have rated a card since the index was built.
  return cards.filter(({ type }) => type === CardType.New)
}

/** Which book feeds new cards now, and which ones follow. */
export async function resolveBookNewCardPlan(
  rootIds: readonly number[],
  decks: Deck[],
): Promise<BookNewCardPlan> {
  const [configured, newCardIndex] = await Promise.all([
    getNewCardDeckOrder(),
    buildNewCardIndex(decks, rootIds),
  ])
  const orderedBookIds = orderBookRoots(rootIds, configured, newCardIndex.firstNewAt)
  return {
    orderedBookIds,
    currentBookId: orderedBookIds.find((id) => newCardIndex.byRoot.has(id)) ?? null,
    newCardCount: newCardIndex.total,
    newCardIndex,
  }
}

/** Numbers all new cards afresh by their creation; half a new order would mix with the old one. */
export function reindexNewCardOrder(batchSize = 2000): Promise<number> {
  return db.transaction('rw', db.cards, async () => {
    const [newIds, byCreation] = await Promise.all([
      db.cards.where('type').equals(CardType.New).primaryKeys(),
      db.cards.orderBy('createdAt').primaryKeys(),
    ])
    const isNew = new Set(newIds)
    const dated = byCreation.filter((id) => isNew.delete(id))
    // What is left has no creation time and counts as the oldest.
    const ordered = [...isNew, ...dated]
    for (let start = 0; start < ordered.length; start += batchSize) {
      const batch = ordered.slice(start, start + batchSize)
      const changes = batch.map((key, i) => ({ key, changes: { randomOrder: start + i } }))
      await db.cards.bulkUpdate(changes)
    }
    return ordered.length
  })
}

/** The user's order first, then the other books by the age of their first new card. */
function orderBookRoots(
  rootIds: readonly number[],
  configured: readonly number[],
  firstNewAt: ReadonlyMap<number, number>,
): number[] {
  const roots = new Set(rootIds)
  const chosen = new Set(configured.filter((id) => roots.has(id)))
  const age = (id: number) => firstNewAt.get(id) ?? Number.POSITIVE_INFINITY
  const others = [...roots].filter((id) => !chosen.has(id))
  others.sort((a, b) => (age(a) === age(b) ? a - b : age(a) - age(b)))
  return [...chosen, ...others]
}

function newCardsAfter(cursor: number) {
  return db.cards
    .where('[type+randomOrder]')
    .between(
      [CardType.New, Math.max(-1, cursor)],
      [CardType.New, Number.MAX_SAFE_INTEGER],
      false,
      false,
    )
}

async function newCardIdsAfter(deckIds: number[], cursor: number): Promise<number[]> {
  return pickCardsOfDecks(await newCardsAfter(cursor).primaryKeys(), deckIds)
}

const FIRST_SAMPLE = 16

/**
 * All new cards in the order of introduction, each with its deck. Reading a card takes a browser as
 * long as reading twenty keys, so a sample of the cards tells their decks, and the keys of these
 * decks place most of the others.
 */
function locateNewCards(): Promise<Pick<Card, 'id' | 'deckId'>[]> {
  return db.transaction('r', db.cards, async () => {
    const ids = await newCardsAfter(-1).primaryKeys()
    const deckOf = new Map<number, number>()
    let unplaced = ids
    for (let size = FIRST_SAMPLE; unplaced.length > 0; size *= 2) {
      const step = Math.ceil(unplaced.length / size)
      const sample = existing(await db.cards.bulkGet(unplaced.filter((_, i) => i % step === 0)))
      const deckIds = [...new Set(sample.map(({ deckId }) => deckId))]
      const cardIds = await Promise.all(deckIds.map((deckId) => cardIdsOfDecks([deckId])))
      deckIds.forEach((deckId, i) => {
        for (const id of cardIds[i]!) deckOf.set(id, deckId)
      })
      unplaced = unplaced.filter((id) => !deckOf.has(id))
    }
    return ids.map((id) => ({ id, deckId: deckOf.get(id)! }))
  })
}

function existing(cards: readonly (Card | undefined)[]): Card[] {
  return cards.filter((card) => card !== undefined)
}
