import { type Deck, type DeckTreeNode, getDisplayName } from '../../db/database'
import type { IconName } from '../../ui/icons/Icon'

export type DeckGroup = 'book' | 'import' | 'custom'
export type DeckGroups = Record<DeckGroup, DeckTreeNode[]>

export const DECK_GROUP_TABS: readonly { key: DeckGroup; title: string; icon: IconName }[] = [
  { key: 'book', title: '书籍', icon: 'book' },
  { key: 'import', title: '导入', icon: 'import' },
  { key: 'custom', title: '我的词书', icon: 'cards' },
]

/** Decks of former versions don't say where they come from; they are listed as imported. */
function deckGroupOf({ source }: Deck): DeckGroup {
  return source === 'book' || source === 'custom' ? source : 'import'
}

export function groupDecks(tree: readonly DeckTreeNode[]): DeckGroups {
  const groups: DeckGroups = { book: [], import: [], custom: [] }
  for (const root of tree) groups[deckGroupOf(root.deck)].push(root)
  return groups
}

/** The group that is shown until the user chooses one. */
export function firstFilledGroup(groups: DeckGroups): DeckGroup {
  return DECK_GROUP_TABS.find(({ key }) => groups[key].length > 0)?.key ?? 'book'
}

/** The decks below one, each followed by its own. */
export function flattenDeckTree(
  { children }: DeckTreeNode,
  depth = 1,
): { id: number; name: string; depth: number }[] {
  return children.flatMap((child) => [
    { id: child.deck.id, name: getDisplayName(child.deck.name), depth },
    ...flattenDeckTree(child, depth + 1),
  ])
}
