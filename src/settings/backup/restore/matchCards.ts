import type { Card } from '../../../db/database'
import type { DeckIndex } from '../../../db/decks/deckPaths'
import { type BackupCardEntry, cardKeyOf } from '../backupFormat'
import type { IdMap } from './restoreSteps'

type Likeness = (entry: BackupCardEntry, card: Card) => boolean

export const UNNAMED_DECK = '未命名牌组'

/**
 * The senses of a word can be cards of one deck with one front. The closest pairs are made first,
 * so that no sense takes the card of another.
 */
const LIKENESSES: Likeness[] = [
  (entry, card) => entry.createdAt === card.createdAt && entry.back === card.back,
  (entry, card) => entry.back === card.back,
  (entry, card) => entry.createdAt === card.createdAt,
  () => true,
]

/** Pairs cards by guid, or without one by deck and front; each card of the device at most once. */
export function matchCards(
  entries: BackupCardEntry[],
  cards: Card[],
  decks: DeckIndex,
  deckIds: IdMap,
): Map<BackupCardEntry, Card> {
  const findCandidates = indexCards(cards, decks, deckIds)
  const matches = new Map<BackupCardEntry, Card>()
  const claimed = new Set<Card>()
  for (const isAlike of LIKENESSES) {
    for (const entry of entries) {
      if (matches.has(entry)) continue
      const match = findCandidates(entry)?.find(
        (card) => !claimed.has(card) && isAlike(entry, card),
      )
      if (!match) continue
      matches.set(entry, match)
      claimed.add(match)
    }
  }
  return matches
}

function indexCards(cards: Card[], decks: DeckIndex, deckIds: IdMap) {
  const ownMade = cards.filter(({ guid }) => !guid)
  const fromPacks = cards.filter(({ guid }) => guid)
  const byGuid = groupCards(fromPacks, ({ guid }) => withOrdinal(guid!))
  const byDeckId = groupCards(ownMade, ({ deckId, front }) => cardKeyOf(String(deckId), front))
  const byDeckName = groupCards(ownMade, (card) =>
    cardKeyOf(decks.byId.get(card.deckId)?.name, card.front),
  )
  return ({ guid, deckId: oldDeckId, deckName, front }: BackupCardEntry): Card[] | undefined => {
    if (guid) return byGuid.get(withOrdinal(guid))
    const deckId = deckIds.get(oldDeckId)
    // The name only stands in for an unknown deck: the day decks of all books share their names.
    if (deckId !== undefined) return byDeckId.get(cardKeyOf(String(deckId), front))
    return (
      byDeckName.get(cardKeyOf(deckName, front)) ??
      byDeckName.get(cardKeyOf(deckName || UNNAMED_DECK, front))
    )
  }
}

/** Early imports stored the bare guid for a note's first card; its pack now adds the ordinal. */
function withOrdinal(guid: string): string {
  return guid.includes('#') ? guid : `${guid}#0`
}

function groupCards(cards: Card[], keyOf: (card: Card) => string): Map<string, Card[]> {
  const groups = new Map<string, Card[]>()
  for (const card of cards) {
    const key = keyOf(card)
    const group = groups.get(key)
    if (group) group.push(card)
    else groups.set(key, [card])
  }
  return groups
}
