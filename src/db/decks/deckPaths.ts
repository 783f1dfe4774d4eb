import type { Deck } from '../schema'

/** Decks by their ids and by their whole names; of decks that share a name the last one counts. */
export interface DeckIndex {
  byId: Map<number, Deck>
  byName: Map<string, Deck>
}

/** No way up through parent ids is longer, so a circle of parents ends. */
export const MAX_DECK_DEPTH = 64

/** The path of a deck's name without its last part; null when it has no parent part. */
export function getParentName(name: string): string | null {
  const path = deckPath(name)
  return path.length > 1 ? path.slice(0, -1).join('::') : null
}

export function getDisplayName(name: string): string {
  return deckPath(name).at(-1) ?? name
}

export function getDeckDepth(name: string): number {
  return deckPath(name).length
}

function deckPath(name: string): string[] {
  return name.split('::').filter(Boolean)
}

export function isTopLevel(deck: Deck): boolean {
  return deck.parentId == null
}

/**
 * Whether the path in a deck's name can tell its parent. A wordbook or a book may bear any name,
 * also one that looks like a path into a card pack.
 */
export function isNestedByName({ name, parentId, source }: Deck): boolean {
  return parentId == null && source !== 'custom' && source !== 'book' && name.includes('::')
}

export function resolveRootDeckId(deckId: number, decks: Deck[]): number {
  return createRootResolver(decks)(deckId)
}

/** Finds the root of a deck and remembers it, for callers that ask for many. */
export function createRootResolver(decks: Deck[]): (deckId: number) => number {
  const index = indexDecks(decks)
  const roots = new Map<number, number>()
  return (deckId) => {
    const deck = index.byId.get(deckId)
    if (!deck) return deckId
    const root = roots.get(deckId) ?? (ancestorsOf(deck, index).at(-1) ?? deck).id
    roots.set(deckId, root)
    return root
  }
}

export function indexDecks(decks: Deck[]): DeckIndex {
  return {
    byId: new Map(decks.map((deck) => [deck.id, deck])),
    byName: new Map(decks.map((deck) => [deck.name, deck])),
  }
}

/** The decks above a deck by parent ids, the nearest first. */
export function parentsOf(deck: Deck, { byId }: DeckIndex): Deck[] {
  const parents: Deck[] = []
  let parent = deck.parentId == null ? undefined : byId.get(deck.parentId)
  while (parent && parents.length < MAX_DECK_DEPTH) {
    parents.push(parent)
    parent = parent.parentId == null ? undefined : byId.get(parent.parentId)
  }
  return parents
}

/** As `parentsOf`; for a deck of older data, which has no parent id, its name tells them. */
export function ancestorsOf(deck: Deck, index: DeckIndex): Deck[] {
  const parents = parentsOf(deck, index)
  if (parents.length || !isNestedByName(deck)) return parents
  const path = deck.name.split('::')
  const ancestors: Deck[] = []
  for (let length = path.length - 1; length > 0; length--) {
    const ancestor = index.byName.get(path.slice(0, length).join('::'))
    if (ancestor) ancestors.push(ancestor)
  }
  return ancestors
}

/** The names from the top down to a deck: for "B" under "A" the same as for a root deck "A::B". */
export function fullDeckPath(deck: Deck, index: DeckIndex): string[] {
  return [deck, ...parentsOf(deck, index)].reverse().flatMap(({ name }) => name.split('::'))
}

/** Finds all decks below one, by parent ids and by the names of older top-level decks. */
export function createSubtreeFinder(decks: Deck[]): (root: Deck) => number[] {
  const children = new Map<number, number[]>()
  for (const { id, parentId } of decks) {
    if (parentId == null) continue
    const siblings = children.get(parentId)
    if (siblings) siblings.push(id)
    else children.set(parentId, [id])
  }
  const nestedByName = decks.filter(isNestedByName)
  return (root) => {
    const found = new Set([root.id])
    // A set also visits what is added while it is walked.
    for (const id of found) {
      for (const child of children.get(id) ?? []) found.add(child)
    }
    for (const { id, name } of nestedByName) {
      if (name.startsWith(`${root.name}::`)) found.add(id)
    }
    return [...found]
  }
}
