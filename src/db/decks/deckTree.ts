/*
 * Turns the flat list of decks into the nested one, linking each deck to its parent by id or, for
 * older decks, by the path in its name. All nodes are made before any is linked, so a parent may
 * sort after its children.
 */
import type { Deck } from '../schema'
import {
  type DeckIndex,
  getDeckDepth,
  getParentName,
  indexDecks,
  isNestedByName,
  parentsOf,
} from './deckPaths'

export interface DeckTreeNode {
  deck: Deck
  children: DeckTreeNode[]
  depth: number
  dueCount: number
}

/** Packs number their units, and unit 2 comes before unit 10. */
const { compare: compareNames } = new Intl.Collator(undefined, { numeric: true })

/** The decks as the deck list nests them, each level sorted by name. */
export function buildDeckTree(decks: Deck[], dueCounts: Map<number, number>): DeckTreeNode[] {
  const index = indexDecks(decks)
  const nodes = new Map<number, DeckTreeNode>()
  for (const deck of [...decks].sort((a, b) => compareNames(a.name, b.name))) {
    const dueCount = dueCounts.get(deck.id) ?? 0
    nodes.set(deck.id, { deck, children: [], depth: depthOf(deck, index), dueCount })
  }
  const topLevel: DeckTreeNode[] = []
  // The map keeps the sorted order of insertion, so each list of siblings comes out sorted too.
  for (const node of nodes.values()) {
    const parent = parentOf(node.deck, index)
    const siblings = parent ? nodes.get(parent.id)!.children : topLevel
    siblings.push(node)
  }
  return topLevel
}

function parentOf(deck: Deck, { byId, byName }: DeckIndex): Deck | undefined {
  if (deck.parentId != null) return byId.get(deck.parentId)
  const parentName = isNestedByName(deck) ? getParentName(deck.name) : null
  return parentName === null ? undefined : byName.get(parentName)
}

/** 0 for a deck whose parent is missing. */
function depthOf(deck: Deck, index: DeckIndex): number {
  const parents = parentsOf(deck, index)
  if (deck.parentId != null && !parents.length) return 0
  // The top deck's name may itself be a path: below a root "A::B" a child has depth 2 + 1 = 3.
  return getDeckDepth((parents.at(-1) ?? deck).name) + parents.length
}
