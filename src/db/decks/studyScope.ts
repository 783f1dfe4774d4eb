import { type Deck, db } from '../schema'
import { createSubtreeFinder, indexDecks, isTopLevel, resolveRootDeckId } from './deckPaths'

/** Where a deck comes from when the user can narrow studying to it. */
const SWITCHABLE_DECK_SOURCES = ['custom', 'import'] as const satisfies Deck['source'][]

/** The decks that studying draws from, as a whole and by their roots. */
export interface ScopeIndex {
  all: number[]
  byRoot: Map<number, number[]>
}

export async function buildScopeIndex(rootIds: number[], decks?: Deck[]): Promise<ScopeIndex> {
  const byRoot = new Map<number, number[]>()
  if (!rootIds.length) return { all: [], byRoot }
  const known = decks ?? (await db.decks.toArray())
  const subtreeOf = createSubtreeFinder(known)
  const { byId } = indexDecks(known)
  for (const rootId of rootIds) {
    const root = byId.get(rootId)
    if (root) byRoot.set(rootId, subtreeOf(root))
  }
  return { all: [...new Set([...byRoot.values()].flat())], byRoot }
}

export async function getScopeDeckIds(rootIds: number[]): Promise<number[]> {
  return (await buildScopeIndex(rootIds)).all
}

/** A day deck of a book stands for its book. */
export function normalizeSelectedDeckId(deckId: number, decks: Deck[]): number {
  const deck = decks.find(({ id }) => id === deckId)
  const isBookDay = deck && !isTopLevel(deck) && deck.source === 'book'
  return isBookDay ? resolveRootDeckId(deckId, decks) : deckId
}

export function collectBookRootDeckIds(decks: Deck[]): number[] {
  const roots = decks.filter((deck) => isTopLevel(deck) && deck.source === 'book')
  return roots.map(({ id }) => id).sort((a, b) => a - b)
}

/** Whether the deck is a wordbook that studying can be narrowed to. */
export function isSwitchableDeck(deck: Deck): boolean {
  return isTopLevel(deck) && SWITCHABLE_DECK_SOURCES.some((source) => source === deck.source)
}

export function resolveActiveWordbook(decks: Deck[], activeId: number | null): Deck | null {
  return decks.find((deck) => deck.id === activeId && isSwitchableDeck(deck)) ?? null
}

/** The roots to study: the active wordbook alone, else all books. */
export function resolveStudyScope(decks: Deck[], activeId: number | null): number[] {
  const wordbook = resolveActiveWordbook(decks, activeId)
  return wordbook ? [wordbook.id] : collectBookRootDeckIds(decks)
}
