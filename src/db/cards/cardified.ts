import { findBookRoot } from '../decks/decks'
import { type Card, db } from '../schema'
import { normalizeSentence } from '../words/stagedWords'
import { parseStoredDefinitions } from './cardBack'
import { wordCardFront } from './wordCards'

export function cardifiedKey(bookTitle: string, word: string): string {
  return `${bookTitle}\0${word}`
}

/** The senses of a book's word that have a card already, normalised for comparing. */
export async function getCardifiedSenses(bookTitle: string, word: string): Promise<Set<string>> {
  return sensesOf(await cardsOfBookWord(bookTitle, word))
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
  const books = new Map<string, Map<string, Card[]>>()
  for (const { bookTitle, word } of items) {
    const cards = books.get(bookTitle) ?? (await bookCardsByFront(bookTitle))
    books.set(bookTitle, cards)
    const front = possibleFronts(word).find((front) => cards.has(front)) ?? ''
    senses.set(cardifiedKey(bookTitle, word), sensesOf(cards.get(front) ?? []))
  }
  return senses
}

/** The fronts under which a word's card may be stored; older cards have no sound or no capital. */
function possibleFronts(word: string): string[] {
  const spellings = new Set([word, word.toLowerCase()])
  return [...spellings].flatMap((spelling) => [wordCardFront(spelling), spelling])
}

/** The decks of a book's days. */
async function getBookChildDeckIds(bookTitle: string): Promise<number[]> {
  const root = await findBookRoot(bookTitle)
  return root ? db.decks.where('parentId').equals(root.id).primaryKeys() : []
}

async function cardsOfBookWord(bookTitle: string, word: string): Promise<Card[]> {
  const deckIds = await getBookChildDeckIds(bookTitle)
  for (const front of possibleFronts(word)) {
    const cards = await cardsInDecks(deckIds, { front })
    if (cards.length) return cards.sort((a, b) => a.id - b.id)
  }
  return []
}

/** All cards of a book at once, since looking for many words one by one takes far longer. */
async function bookCardsByFront(bookTitle: string): Promise<Map<string, Card[]>> {
  const byFront = new Map<string, Card[]>()
  const deckIds = await getBookChildDeckIds(bookTitle)
  for (const card of await cardsInDecks(deckIds)) {
    const cards = byFront.get(card.front)
    if (cards) cards.push(card)
    else byFront.set(card.front, [card])
  }
  return byFront
}

/** One query a deck: a query for many decks would step from one to the next. */
async function cardsInDecks(deckIds: number[], fields?: Pick<Card, 'front'>): Promise<Card[]> {
  const cards = deckIds.map((deckId) => db.cards.where({ deckId, ...fields }).toArray())
  return (await Promise.all(cards)).flat()
}

function sensesOf(cards: Card[]): Set<string> {
  const definitions = cards.flatMap((card) => parseStoredDefinitions(card.definitions))
  return new Set(definitions.map(({ text }) => normalizeSentence(text)))
}
