/*
 * Keeps first pages of decks in memory, stamped with the time they were stored. Prefetching fills
 * the cache ahead of a visit, the list hook peeks at it when it mounts and puts back what it
 * loads, and changes to cards invalidate it.
 */
import { type Card, type CardPage, getCardsByDeckPaginated } from '../../db/database'
import { createKeyedPrefetchCache } from '../../platform/prefetch/keyedPrefetchCache'

interface DeckCardsPageEntry extends CardPage {
  timestamp: number
}

/**
 * The list hook asks for later pages with the same size.
 */
export const DECK_CARDS_PAGE_SIZE = 100
const DECK_CARDS_TTL_MS = 60_000
const DECK_CARDS_MAX_DECKS = 3

/** The first page of recently opened decks, so that a deck page paints at once. */
const deckCardsCache = createKeyedPrefetchCache<number, DeckCardsPageEntry>({
  name: 'deckCards',
  keyOf: String,
  load: async (deckId) => ({
    ...(await getCardsByDeckPaginated(deckId, null, DECK_CARDS_PAGE_SIZE)),
    timestamp: Date.now(),
  }),
  ttlMs: DECK_CARDS_TTL_MS,
  maxSlots: DECK_CARDS_MAX_DECKS,
})

export async function prefetchDeckCards(deckId: number): Promise<Card[]> {
  return (await deckCardsCache.getFresh(deckId)).cards
}

export function peekDeckCards(deckId: number): DeckCardsPageEntry | null {
  const page = deckCardsCache.peek(deckId)
  // The age is checked on reading: a page of exactly 60,000 ms already gives null.
  return page && Date.now() - page.timestamp < DECK_CARDS_TTL_MS ? page : null
}

export function putDeckCards(deckId: number, page: CardPage): void {
  deckCardsCache.put(deckId, { ...page, timestamp: Date.now() })
}

/** Forgets one deck's page, or all of them. */
export const invalidateDeckCards = deckCardsCache.invalidate
