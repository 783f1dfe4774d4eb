import { type Deck, db } from '../../../db/database'
import { type DeckIndex, fullDeckPath, indexDecks } from '../../../db/decks/deckPaths'
import { pickFields } from '../backupFormat'
import type { IdMap } from './restoreSteps'

/** Finds each deck of the backup by its path, and adds those that the device lacks. */
export function mergeDeckTree(backupDecks: Deck[]): Promise<IdMap> {
  return db.transaction('rw', db.decks, async () => {
    const existing = groupByPath(await db.decks.toArray())
    const deckIds = new Map<number, number>()
    const missing: Deck[] = []
    const backupIndex = indexDecks(backupDecks.filter(({ id }) => id != null))
    for (const deck of backupIndex.byId.values()) {
      const namesakes = existing.get(pathKeyOf(deck, backupIndex)) ?? []
      // Decks may share a path; their creation time tells them apart in a repeated restore.
      const match =
        namesakes.find(({ createdAt }) => createdAt === deck.createdAt) ?? namesakes.at(-1)
      if (match) deckIds.set(deck.id, match.id)
      else missing.push(deck)
    }

    const added = await db.decks.bulkAdd(
      missing.map((deck) => pickFields(deck, ['name', 'description', 'createdAt', 'source'])),
      { allKeys: true },
    )
    for (const [at, { id }] of missing.entries()) deckIds.set(id, added[at]!)

    // Only the added decks get a parent: the device's own stay where the user has them.
    const links = missing.flatMap((deck, at) => {
      const parentId = deck.parentId === undefined ? undefined : deckIds.get(deck.parentId)
      const key = added[at]!
      return parentId === undefined || parentId === key ? [] : [{ key, changes: { parentId } }]
    })
    await db.decks.bulkUpdate(links)
    return deckIds
  })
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
