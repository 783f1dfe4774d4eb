/*
 * Creates, renames and lists wordbooks, which are top-level decks with the source 'custom', and
 * fills them with cards made from chosen senses. One predicate decides what counts as a wordbook,
 * so a book's deck or an imported pack may bear the same name. Creating and renaming look the name
 * up and write it in one transaction, so two calls at once can't both find it free.
 */
import { addCards } from '../cards/cards'
import { cardWordOf } from '../cards/cardWords'
import {
  definitionOf,
  fetchPronunciations,
  type SenseSelection,
  wordCardSides,
} from '../cards/wordCards'
import { type Deck, db } from '../schema'
import { isTopLevel } from './deckPaths'

export interface WordbookEntry {
  word: string
  phonetic?: string
  selections: SenseSelection[]
}

/** Makes a wordbook, or finds the one of that name. */
export function createWordbook(
  name: string,
  description = '',
): Promise<{ id: number; created: boolean }> {
  const title = name.trim()
  return db.transaction('rw', db.decks, async () => {
    const known = await findWordbook(title)
    if (known) return { id: known.id, created: false }
    const deck = { name: title, description, createdAt: Date.now(), source: 'custom' as const }
    return { id: await db.decks.add(deck), created: true }
  })
}

export function renameWordbook(
  deckId: number,
  name: string,
): Promise<{ ok: boolean; reason?: 'invalid' | 'notWordbook' | 'duplicate' }> {
  const title = name.trim()
  return db.transaction('rw', db.decks, async () => {
    if (!title) return { ok: false, reason: 'invalid' }
    const deck = await db.decks.get(deckId)
    if (!deck || !isWordbook(deck)) return { ok: false, reason: 'notWordbook' }
    // Must come before the duplicate check, which would find this very deck.
    if (deck.name === title) return { ok: true }
    if (await findWordbook(title)) return { ok: false, reason: 'duplicate' }
    await db.decks.update(deckId, { name: title })
    return { ok: true }
  })
}

export function getWordbookDecks(): Promise<Deck[]> {
  return db.decks.orderBy('createdAt').filter(isWordbook).toArray()
}

/** The words that a wordbook has cards for, in lower case. */
export async function getWordbookWords(deckId: number): Promise<Set<string>> {
  const cards = await db.cards.where('deckId').equals(deckId).toArray()
  // "Run" and "run" count once, and cards that yield no word are dropped.
  return new Set(cards.map((card) => cardWordOf(card).toLowerCase()).filter(Boolean))
}

/** Makes a card for every word that has a sense, and returns their ids. */
export async function createCardsInWordbook(
  deckId: number,
  entries: WordbookEntry[],
): Promise<number[]> {
  // Entries with 2, 0 and 1 selections make two cards, so the ids don't match `entries` by
  // position.
  const chosen = entries.filter(({ selections }) => selections.length)
  if (!chosen.length) return []
  const cards = chosen.map(({ word, phonetic, selections }) => {
    const definitions = selections.map(({ senseNote: _, ...sense }) => definitionOf(sense))
    return {
      ...wordCardSides(word, phonetic, definitions),
      definitions: JSON.stringify(definitions),
      ...(phonetic && { phonetic }),
    }
  })
  const ids = await addCards(deckId, cards)
  // Not awaited, so the ids return without waiting for the audio.
  fetchPronunciations(chosen.map(({ word }) => word))
  return ids
}

function findWordbook(name: string): Promise<Deck | undefined> {
  // The match is exact, so "Verbs" and "verbs" can be two wordbooks.
  return db.decks.where('name').equals(name).filter(isWordbook).first()
}

function isWordbook(deck: Deck): boolean {
  return deck.source === 'custom' && isTopLevel(deck)
}
