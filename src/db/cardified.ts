import { parseStoredDefinitions } from './cardBack'
import { isTopLevel } from './deckPaths'
import { type Card, db } from './schema'
import { normalizeSentence } from './stagedWords'
import { wordCardFront } from './wordCards'

export function cardifiedKey(bookTitle: string, word: string): string {
  return `${bookTitle}\0${word}`
}

/** The senses of a book's word that have a card already, normalised for comparing. */
export async function getCardifiedSenses(bookTitle: string, word: string): Promise<Set<string>> {
  const cards = await cardsOfBookWord(bookTitle, word)
  const definitions = cards.flatMap((card) => parseStoredDefinitions(card.definitions))
  return new Set(definitions.map(({ text }) => normalizeSentence(text)))
}

/** The sentences in which a book's word has a card already, normalised for comparing. */
export async function getCardifiedSentences(bookTitle: string, word: string): Promise<Set<string>> {
  const cards = await cardsOfBookWord(bookTitle, word)
  const sentences = cards.flatMap(({ contextSentence, contextSentences = [] }) => [
    ...(contextSentence ? [contextSentence] : []),
    ...contextSentences,
  ])
  return new Set(sentences.map(normalizeSentence))
}

/** The senses with a card for many words, by `cardifiedKey`. */
export async function prefetchCardifiedSenses(
  items: { bookTitle: string; word: string }[],
): Promise<Map<string, Set<string>>> {
  const senses = new Map<string, Set<string>>()
  for (const { bookTitle, word } of items) {
    const key = cardifiedKey(bookTitle, word)
    if (!senses.has(key)) senses.set(key, await getCardifiedSenses(bookTitle, word))
  }
  return senses
}

/** The decks of a book's days. */
export async function getBookChildDeckIds(bookTitle: string): Promise<number[]> {
  const root = await db.decks.where('name').equals(bookTitle).filter(isTopLevel).first()
  return root ? db.decks.where('parentId').equals(root.id).primaryKeys() : []
}

async function cardsOfBookWord(bookTitle: string, word: string): Promise<Card[]> {
  const deckIds = await getBookChildDeckIds(bookTitle)
  for (const front of [wordCardFront(word), word]) {
    const keys = deckIds.map((deckId) => [deckId, front])
    const cards = await db.cards.where('[deckId+front]').anyOf(keys).toArray()
    if (cards.length) return cards.sort((a, b) => a.id - b.id)
  }
  return []
}
