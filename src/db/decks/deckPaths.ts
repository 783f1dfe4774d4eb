import type { Deck } from '../schema'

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

export function resolveRootDeckId(deckId: number, decks: Deck[]): number {
  return createRootResolver(decks)(deckId)
}

/** Finds the root of a deck and remembers it, for callers that ask for many. */
export function createRootResolver(decks: Deck[]): (deckId: number) => number {
  const byId = new Map(decks.map((deck) => [deck.id, deck]))
  const byName = new Map(decks.map((deck) => [deck.name, deck]))
  const roots = new Map<number, number>()
  return (deckId) => {
    const deck = byId.get(deckId)
    if (!deck) return deckId
    const known = roots.get(deckId)
    if (known !== undefined) return known
    const top = parentsOf(deck, byId).at(-1) ?? deck
    const root = top === deck ? rootByName(deck, byName) : top
    roots.set(deckId, root.id)
    return root.id
  }
}

/** The decks above a deck by parent ids, the nearest first. */
export function parentsOf(deck: Deck, byId: Map<number, Deck>): Deck[] {
  const parents: Deck[] = []
  let parent = deck.parentId == null ? undefined : byId.get(deck.parentId)
  while (parent && parents.length < MAX_DECK_DEPTH) {
    parents.push(parent)
    parent = parent.parentId == null ? undefined : byId.get(parent.parentId)
  }
  return parents
}

function rootByName(deck: Deck, byName: Map<string, Deck>): Deck {
  const path = deckPath(deck.name)
  for (let length = 1; length < path.length; length++) {
    const root = byName.get(path.slice(0, length).join('::'))
    if (root) return root
  }
  return deck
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
  const topLevel = decks.filter(isTopLevel)
  return (root) => {
    const found = new Set([root.id])
    // A set also visits what is added while it is walked.
    for (const id of found) {
      for (const child of children.get(id) ?? []) found.add(child)
    }
    for (const { id, name } of topLevel) {
      if (name.startsWith(`${root.name}::`)) found.add(id)
    }
    return [...found]
  }
}
