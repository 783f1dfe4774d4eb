import { dateKey } from '../../utils/time/days'
import { type Deck, db, type NewRecord } from '../schema'
import { createSubtreeFinder, indexDecks, isTopLevel, resolveRootDeckId } from './deckPaths'
import { isSwitchableDeck } from './studyScope'

/** The hidden deck that keeps mastered cards after their deletion. */
export const ARCHIVED_DECK_NAME = '__archived__'

export function getDecks(): Promise<Deck[]> {
  return db.decks.toArray()
}

async function updateDeck(id: number, changes: Partial<Omit<Deck, 'id'>>): Promise<void> {
  await db.decks.update(id, changes)
}

/** The decks below a deck, without itself. */
export async function getDescendantDeckIds(deckId: number): Promise<number[]> {
  const decks = await getDecks()
  const deck = decks.find(({ id }) => id === deckId)
  return deck ? createSubtreeFinder(decks)(deck).slice(1) : []
}

export async function getRootDeckId(deckId: number): Promise<number> {
  return resolveRootDeckId(deckId, await getDecks())
}

/** The deck of a book and its deck of one day, both made when missing. */
export function ensureDeckForBook(
  title: string,
  dayKey = dateKey(Date.now()),
): Promise<{ parentDeckId: number; childDeckId: number }> {
  return db.transaction('rw', db.decks, async () => {
    const parentDeckId = await ensureBookRoot(title)
    const childDeckId = await ensureDeck(
      { name: dayKey, source: 'book', parentId: parentDeckId },
      ({ parentId }) => parentId === parentDeckId,
    )
    return { parentDeckId, childDeckId }
  })
}

/**
 * Moves the days of books out of packs and wordbooks that bear the book's title, and packs out of
 * books. Former versions put them there, so a restored backup can bring some back.
 */
export function separateBookDecks(): Promise<void> {
  return db.transaction('rw', db.decks, db.cards, async () => {
    const decks = await getDecks()
    const { byId } = indexDecks(decks)
    for (const { id, name, parentId, source } of decks) {
      const parent = parentId == null ? undefined : byId.get(parentId)
      if (source === 'import' && parent?.source === 'book') await ensureImportDeckPath(name)
      if (source === 'book' && !parent) await separatePackCards(id, name)
      if (source !== 'book' || !parent || !isSwitchableDeck(parent)) continue
      // The wordbook may have another name by now.
      const card = await db.cards.where('deckId').equals(id).first()
      await updateDeck(id, { parentId: await ensureBookRoot(card?.source || parent.name) })
    }
  })
}

/** The user's own cards are in the decks of a book's days. */
async function separatePackCards(bookDeckId: number, title: string): Promise<void> {
  const cards = await db.cards.where({ deckId: bookDeckId }).toArray()
  const fromPack = cards.filter(({ guid }) => guid)
  if (fromPack.length === 0) return
  const changes = { deckId: await ensureImportDeckPath(title) }
  await db.cards.bulkUpdate(fromPack.map(({ id }) => ({ key: id, changes })))
}

/** The deck of a book. A pack or a wordbook of that name is none, since it can be deleted alone. */
export async function findBookRoot(title: string): Promise<Deck | undefined> {
  const namesakes = await db.decks.where('name').equals(title).filter(isTopLevel).toArray()
  return namesakes.find(({ source }) => source === 'book') ?? namesakes.find(isUnmarked)
}

/** The deck of a card pack's "::" path. A book's deck or an own wordbook of that name is none. */
export async function findImportDeck(path: string): Promise<Deck | undefined> {
  const namesakes = await db.decks.where('name').equals(path).toArray()
  return namesakes.find(({ source }) => source === 'import') ?? namesakes.find(isUnmarked)
}

/** The deck of a card pack's "::" path and those above it, made when missing. */
export function ensureImportDeckPath(path: string): Promise<number> {
  return db.transaction('rw', db.decks, async () => {
    const parts = path.split('::')
    let parentId: number | undefined
    for (let length = 1; length <= parts.length; length++) {
      const name = parts.slice(0, length).join('::')
      const known = await findImportDeck(name)
      const id = await ensureDeck(
        { name, description: '从 Anki 卡包导入', source: 'import', ...(parentId && { parentId }) },
        ({ id }) => id === known?.id,
      )
      // Former versions put the parts of a pack below a book of that name.
      if (parentId && known && known.parentId !== parentId) await updateDeck(id, { parentId })
      parentId = id
    }
    return parentId!
  })
}

export function ensureArchivedDeck(): Promise<number> {
  return db.transaction('rw', db.decks, () => ensureDeck({ name: ARCHIVED_DECK_NAME }))
}

async function ensureBookRoot(title: string): Promise<number> {
  const root = await findBookRoot(title)
  return ensureDeck({ name: title, source: 'book' }, ({ id }) => id === root?.id)
}

async function ensureDeck(
  deck: Pick<NewRecord<Deck>, 'name' | 'source' | 'parentId'> & { description?: string },
  isWanted: (deck: Deck) => boolean = () => true,
): Promise<number> {
  const known = await db.decks.where('name').equals(deck.name).filter(isWanted).first()
  if (!known) return db.decks.add({ description: '', ...deck, createdAt: Date.now() })
  // Studying would pass them over.
  if (deck.source && isUnmarked(known)) await updateDeck(known.id, { source: deck.source })
  return known.id
}

/** Decks of former versions may not say where they come from. */
export function isUnmarked({ source }: Deck): boolean {
  return !source || source === 'manual'
}
