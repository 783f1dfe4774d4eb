import type { Deck } from '../schema'
import { getDeckDepth, getParentName, MAX_DECK_DEPTH } from './deckPaths'

export interface DeckTreeNode {
  deck: Deck
  children: DeckTreeNode[]
  depth: number
  dueCount: number
}

/** The decks as the deck list nests them, each level sorted by name. */
export function buildDeckTree(decks: Deck[], dueCounts: Map<number, number>): DeckTreeNode[] {
  const nodes = new Map<number, DeckTreeNode>()
  const byName = new Map<string, Deck>()
  const sorted = [...decks].sort((a, b) => a.name.localeCompare(b.name))
  for (const deck of sorted) {
    const depth = deck.parentId == null ? getDeckDepth(deck.name) : 0
    nodes.set(deck.id, { deck, children: [], depth, dueCount: dueCounts.get(deck.id) ?? 0 })
  }
  for (const deck of decks) byName.set(deck.name, deck)

  const topLevel: DeckTreeNode[] = []
  for (const node of nodes.values()) {
    const parent = parentNodeOf(node.deck)
    if (parent) parent.children.push(node)
    else topLevel.push(node)
    if (parent && node.deck.parentId != null) node.depth = depthOf(node.deck)
  }
  return topLevel

  function parentNodeOf({ parentId, name }: Deck): DeckTreeNode | undefined {
    if (parentId != null) return nodes.get(parentId)
    const parentName = getParentName(name)
    const parent = parentName === null ? undefined : byName.get(parentName)
    return parent && nodes.get(parent.id)
  }

  function depthOf(deck: Deck): number {
    let steps = 0
    let top = deck
    while (steps < MAX_DECK_DEPTH) {
      const parent = top.parentId == null ? undefined : nodes.get(top.parentId)
      if (!parent) break
      top = parent.deck
      steps++
    }
    return getDeckDepth(top.name) + steps
  }
}
