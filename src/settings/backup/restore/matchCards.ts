import { type Card, packCardKey } from '../../../db/database'
import type { BackupCardEntry } from '../backupFormat'

type CardRecord = Card | BackupCardEntry

/** The values that identify a card; undefined for one that lacks them. */
type Identity = (card: CardRecord, deckId?: number) => unknown[] | undefined

const sameFront = ofOwnCard(({ front }, deckId) => [deckId, front])

/**
 * What tells that two records are one card, the surest first, so that no card takes the partner of
 * another: the senses of a word can share deck and front, and a word can have a card in two decks.
 * The creation time finds cards that were moved, hidden or edited since.
 */
const IDENTITIES: Identity[] = [
  ({ guid }) => (guid ? [packCardKey(guid)] : undefined),
  ofOwnCard(({ front, back, createdAt }, deckId) => [deckId, front, back, createdAt]),
  ofDatedCard(({ front, back, createdAt }) => [front, back, createdAt]),
  ofDatedCard(({ front, createdAt }, deckId) => [deckId, front, createdAt]),
  ofDatedCard(({ front, createdAt }) => [front, createdAt]),
  ofDatedCard(({ back, createdAt }) => (back ? [back, createdAt] : undefined)),
  ofOwnCard(({ front, back }, deckId) => [deckId, front, back]),
  sameFront,
]

/** Pairs the backup's cards with those of the device, each at most once. */
export function matchCards(
  entries: BackupCardEntry[],
  cards: Card[],
  deckIdOf: (entry: BackupCardEntry) => number | undefined,
): Map<BackupCardEntry, Card> {
  const matches = new Map<BackupCardEntry, Card>()
  let openCards = cards
  let openEntries = entries
  for (const identify of IDENTITIES) {
    if (openCards.length === 0 || openEntries.length === 0) break
    const candidates = groupCards(openCards, identify)
    const matched = new Set<Card>()
    openEntries = openEntries.filter((entry) => {
      const identity = identify(entry, deckIdOf(entry))
      const namesakes = (identity && candidates.get(JSON.stringify(identity))) ?? []
      // With two creation times, an equal front is another sense of the word.
      const isAnySense = identify !== sameFront || !entry.createdAt
      const at = namesakes.findIndex((card) => isAnySense || !card.createdAt)
      const [card] = at < 0 ? [] : namesakes.splice(at, 1)
      if (!card) return true
      matches.set(entry, card)
      matched.add(card)
      return false
    })
    openCards = openCards.filter((card) => !matched.has(card))
  }
  return matches
}

function groupCards(cards: Card[], identify: Identity): Map<string, Card[]> {
  const groups = new Map<string, Card[]>()
  for (const card of cards) {
    const identity = identify(card, card.deckId)
    if (!identity) continue
    const key = JSON.stringify(identity)
    const group = groups.get(key)
    if (group) group.push(card)
    else groups.set(key, [card])
  }
  return groups
}

function ofOwnCard(identify: Identity): Identity {
  return (card, deckId) => (card.guid ? undefined : identify(card, deckId))
}

function ofDatedCard(identify: Identity): Identity {
  return ofOwnCard((card, deckId) => (card.createdAt ? identify(card, deckId) : undefined))
}
