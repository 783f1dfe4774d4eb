import { type Deck, db, isUnmarked } from '../../../db/database'
import { ancestorsOf, type DeckIndex, fullDeckPath, indexDecks } from '../../../db/decks/deckPaths'
import { type BackupCardEntry, pickFields } from '../backupFormat'

export interface MergedDecks {
  /** An id in the backup → the id here. */
  deckIds: Map<number, number>
  addedIds: Set<number>
  /** An id here → the deck in the backup. */
  decksThere: Map<number, Deck>
}

/** Finds each deck of the backup here, the surest matches first, and adds those that are missing. */
export async function mergeDeckTree(backupDecks: Deck[]): Promise<MergedDecks> {
  const stored = await db.decks.toArray()
  const existing = groupByPath(stored)
  const deckIds = new Map<number, number>()
  const matchedIds = new Set<number>()
  const backupIndex = indexDecks(backupDecks.filter(({ id }) => id != null))
  const namesakesOf = (deck: Deck) =>
    ofSameKind(deck, existing.get(pathKeyOf(deck, backupIndex)) ?? [])
  const isFree = ({ id }: Deck) => !matchedIds.has(id)
  const ways: ((deck: Deck) => Deck | undefined)[] = [
    (deck) => namesakesOf(deck).find(({ createdAt }) => createdAt === deck.createdAt),
    (deck) => stored.find((other) => isRenamed(deck, other) && isFree(other)),
    // A wordbook that was renamed is none for a new one that has its name.
    (deck) => namesakesOf(deck).findLast((other) => other.source !== 'custom' || isFree(other)),
  ]
  let missing = [...backupIndex.byId.values()]
  for (const findMatch of ways) {
    missing = missing.filter((deck) => {
      const match = findMatch(deck)
      if (!match) return true
      matchedIds.add(match.id)
      deckIds.set(deck.id, match.id)
      return false
    })
  }
  const added = await db.decks.bulkAdd(
    missing.map((deck) => pickFields(deck, ['name', 'description', 'createdAt', 'source'])),
    { allKeys: true },
  )
  for (const [at, { id }] of missing.entries()) deckIds.set(id, added[at]!)

  // Only the added decks get a parent: the device's own stay where the user has them.
  const links = missing.flatMap((deck, at) => {
    const parentId = deck.parentId == null ? undefined : deckIds.get(deck.parentId)
    const key = added[at]!
    return parentId === undefined || parentId === key ? [] : [{ key, changes: { parentId } }]
  })
  await db.decks.bulkUpdate(links)
  const decksThere = new Map(
    [...backupIndex.byId.values()].map((deck) => [deckIds.get(deck.id)!, deck]),
  )
  return { deckIds, addedIds: new Set(added), decksThere }
}

/**
 * Takes back the added decks that held cards in the backup and are empty now: the device has these
 * cards elsewhere, where they were moved or hidden since.
 */
export async function removeEmptiedDecks(
  { deckIds, addedIds }: MergedDecks,
  backupDecks: Deck[],
  entries: BackupCardEntry[],
): Promise<void> {
  const index = indexDecks(backupDecks)
  const withAncestors = (decks: Deck[]) =>
    new Set(decks.flatMap((deck) => [deck, ...ancestorsOf(deck, index)]))
  const filledIds = new Set(entries.map(({ deckId }) => deckId))
  const usedIds = new Set(await db.cards.orderBy('deckId').uniqueKeys())
  const filled = withAncestors(backupDecks.filter(({ id }) => filledIds.has(id)))
  const used = withAncestors(backupDecks.filter(({ id }) => usedIds.has(deckIds.get(id) ?? -1)))
  const emptied = [...filled].filter(
    (deck) => addedIds.has(deckIds.get(deck.id) ?? -1) && !used.has(deck),
  )
  await db.decks.bulkDelete(emptied.map(({ id }) => deckIds.get(id)!))
  for (const { id } of emptied) {
    addedIds.delete(deckIds.get(id)!)
    deckIds.delete(id)
  }
}

/** A book, a card pack and a wordbook of one name have a deck each. */
function ofSameKind(deck: Deck, namesakes: Deck[]): Deck[] {
  const sameKind = namesakes.filter(({ source }) => source === deck.source)
  if (sameKind.length > 0) return sameKind
  return namesakes.filter((other) => isUnmarked(deck) || isUnmarked(other))
}

/** Only wordbooks can be renamed. */
function isRenamed(deck: Deck, other: Deck): boolean {
  return deck.source === 'custom' && other.source === 'custom' && deck.createdAt === other.createdAt
}

function groupByPath(decks: Deck[]): Map<string, Deck[]> {
  const index = indexDecks(decks)
  const groups = new Map<string, Deck[]>()
  for (const deck of decks) {
    const path = pathKeyOf(deck, index)
    groups.set(path, [...(groups.get(path) ?? []), deck])
  }
  return groups
}

function pathKeyOf(deck: Deck, index: DeckIndex): string {
  return fullDeckPath(deck, index).join('\0')
}
