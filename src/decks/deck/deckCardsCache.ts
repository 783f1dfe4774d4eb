import { type Card, type CardPage, getCardsByDeckPaginated } from '../../db/database'
import { onBackupRestored } from '../../db/restoreEvent'

export interface DeckCardsPageEntry extends CardPage {
  timestamp: number
}

export const DECK_CARDS_PAGE_SIZE = 100
const DECK_CARDS_TTL_MS = 60_000
const DECK_CARDS_MAX_DECKS = 3

/** The first page of recently opened decks, oldest first, so that a deck page paints at once. */
const deckCardsCache = new Map<number, DeckCardsPageEntry>()
onBackupRestored(() => {
  deckCardsCache.clear()
})

export async function prefetchDeckCards(deckId: number): Promise<Card[]> {
  const cached = peekDeckCards(deckId)
  if (cached) return cached.cards
  const page = await getCardsByDeckPaginated(deckId, null, DECK_CARDS_PAGE_SIZE)
  putDeckCards(deckId, page)
  return page.cards
}

export function peekDeckCards(deckId: number): DeckCardsPageEntry | null {
  pruneDeckCards()
  return deckCardsCache.get(deckId) ?? null
}

export function putDeckCards(deckId: number, page: CardPage): void {
  deckCardsCache.delete(deckId)
  deckCardsCache.set(deckId, { ...page, timestamp: Date.now() })
  pruneDeckCards()
}

/** Forgets one deck's page, or all of them. */
export function invalidateDeckCards(deckId?: number): void {
  if (deckId === undefined) deckCardsCache.clear()
  else deckCardsCache.delete(deckId)
}

function pruneDeckCards(): void {
  for (const [deckId, { timestamp }] of deckCardsCache) {
    const isStale = Date.now() - timestamp >= DECK_CARDS_TTL_MS
    if (isStale || deckCardsCache.size > DECK_CARDS_MAX_DECKS) deckCardsCache.delete(deckId)
  }
}
