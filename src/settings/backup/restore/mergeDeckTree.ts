import { type Deck, db } from '../../../db/database'
import { pickFields } from '../backupFormat'
import type { IdMap } from './restoreSteps'

/** Finds each deck of the backup by its path, and adds those that the device lacks. */
export function mergeDeckTree(backupDecks: Deck[]): Promise<IdMap> {
  return db.transaction('rw', db.decks, async () => {
    const existing = groupByPath(await db.decks.toArray())
    const deckIds = new Map<number, number>()
    const missing: Deck[] = []
    const backupById = indexById(backupDecks)
    for (const deck of backupById.values()) {
      const namesakes = existing.get(deckPathKey(deck, backupById)) ?? []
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

/** The same for a root deck named "A::B" and for a deck "B" under "A". */
function deckPathKey(deck: Deck, decksById: ReadonlyMap<number, Deck>): string {
  const upwards = new Set([deck])
  // A set visits what is added while it is walked, and a cycle adds nothing new.
  for (const { parentId } of upwards) {
    const parent = parentId === undefined ? undefined : decksById.get(parentId)
    if (parent) upwards.add(parent)
  }
  return [...upwards]
    .reverse()
    .flatMap(({ name }) => name.split('::'))
    .join('\0')
}

function groupByPath(decks: Deck[]): Map<string, Deck[]> {
  const byId = indexById(decks)
  const groups = new Map<string, Deck[]>()
  for (const deck of decks) {
    const path = deckPathKey(deck, byId)
    groups.set(path, [...(groups.get(path) ?? []), deck])
  }
  return groups
}

function indexById(decks: Deck[]): Map<number, Deck> {
  return new Map(decks.filter(({ id }) => id != null).map((deck) => [deck.id, deck]))
}
