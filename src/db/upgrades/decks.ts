import type { Transaction } from 'dexie'
import type { Book, Deck } from '../records'

/** Decks nested by "::" paths in their names get their parent's id. */
export async function linkNested(transaction: Transaction): Promise<void> {
  const table = transaction.table<Deck, number>('decks')
  const decks = await table.toArray()
  const idByName = new Map<string, number>()
  for (const { name, id } of decks) {
    if (!idByName.has(name)) idByName.set(name, id)
  }
  for (const deck of decks) {
    if (deck.parentId != null) continue
    const path = deck.name.split('::').filter(Boolean)
    const parentId = path.length > 1 ? idByName.get(path.slice(0, -1).join('::')) : undefined
    if (parentId !== undefined && parentId !== deck.id) await table.update(deck.id, { parentId })
  }
}

/** A book's decks are known by their root, which bears the book's title. */
export async function markBookDecks(transaction: Transaction): Promise<void> {
  const table = transaction.table<Deck, number>('decks')
  const decks = await table.toArray()
  if (!decks.length) return
  const titles = new Set(
    await transaction.table<Book, number>('books').orderBy('title').uniqueKeys(),
  )
  titles.delete('')
  const deckById = new Map(decks.map((deck) => [deck.id, deck]))
  for (const deck of decks) {
    if (deck.source && deck.source !== 'manual') continue
    const rootName = rootNameOf(deck, deckById)
    if (rootName && titles.has(rootName)) await table.update(deck.id, { source: 'book' })
  }
}

/** Undefined when the way up is broken or leads in a circle. */
function rootNameOf(deck: Deck, deckById: Map<number, Deck>): string | undefined {
  const visited = new Set<number>()
  let current: Deck | undefined = deck
  while (current && !visited.has(current.id)) {
    if (current.parentId == null) return current.name
    visited.add(current.id)
    current = deckById.get(current.parentId)
  }
  return undefined
}
