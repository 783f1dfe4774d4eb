import { escapeHtml } from '../../utils/markup/escapeHtml'
import { dateKey } from '../../utils/time/days'
import { ensureDeckForBook } from '../decks/decks'
import { type CardDefinition, db, type StagedWord } from '../schema'
import { getPronunciationUrl, pronunciationFileName } from '../words/pronunciation'
import { deleteStagedWord } from '../words/stagedWordDeletion'
import { type NewStagedWord, upsertStagedWord } from '../words/stagedWords'
import { buildCardLinkInfo } from './cardLinks'
import { buildSummaryHtml } from './cardSummary'
import { addCard, amendCard } from './cards'

/** A sense that the user picked for a card. */
export interface SenseSelection {
  pos: string
  text: string
  exampleEn?: string
  exampleZh?: string
  senseNote?: string
}

/** A looked-up word with the sense that its card shows. */
export type QuickCardPayload = NewStagedWord & { selection: SenseSelection }

export interface QuickCard {
  wordId: number
  cardId: number
  /** The staged word was made together with the card. */
  excerptCreated: boolean
  /** The card that the staged word had before. */
  previousCardId?: number
}

export interface CardFromWord {
  cardId: number
  childDeckId: number
  /** The card was there already, made in another tab for instance. */
  found?: true
}

/** A step on the page that makes cards from staged words. */
export interface CardifyAction {
  kind: 'card' | 'skip'
  wordId: number
  /** Missing when the step made no card. */
  cardId?: number | null
}

/** What the making of a card reads and writes. */
const cardTables = [
  db.decks,
  db.cards,
  db.stagedWords,
  db.wordLinkItems,
  db.wordNoteItems,
  db.wordPairNotes,
  db.settings,
]

/** Saves a looked-up word and makes its card in one step; null when that failed. */
export async function quickCardFromLookup({
  selection,
  ...word
}: QuickCardPayload): Promise<QuickCard | null> {
  try {
    const card = await db.transaction('rw', cardTables, async () => {
      const { id, created } = await upsertStagedWord(word)
      const saved = (await db.stagedWords.get(id))!
      const { cardId } = await makeCard(saved, [selection])
      return {
        wordId: id,
        cardId,
        excerptCreated: created,
        ...(saved.cardId != null && { previousCardId: saved.cardId }),
      }
    })
    fetchPronunciations([word.word])
    return card
  } catch (error) {
    console.error('[quickCardFromLookup]', error)
    return null
  }
}

/** Gives a quick card another sense, unless it was taken back or edited meanwhile. */
export function correctQuickCard(
  { wordId, cardId, excerptCreated }: QuickCard,
  { selection, pos, definition, meaning, extraExample }: QuickCardPayload,
): Promise<void> {
  return db.transaction('rw', db.cards, db.stagedWords, async () => {
    const [card, saved] = [await db.cards.get(cardId), await db.stagedWords.get(wordId)]
    if (!card || card.editedAt || !saved) return
    const definitions = [definitionOf(selection)]
    const { back } = wordCardSides(saved.word, saved.phonetic, definitions)
    await amendCard(cardId, { back, definitions: JSON.stringify(definitions) })
    // A word that had been saved before stays as it is, as when its card is made.
    if (excerptCreated) {
      await db.stagedWords.update(wordId, { pos, definition, meaning, extraExample })
    }
  })
}

/** Takes a quick card back, with the staged word when it was made for it. */
export function undoQuickCard(card: QuickCard): Promise<void> {
  const { wordId, cardId, excerptCreated, previousCardId } = card
  const tables = [db.cards, db.stagedWords, db.wordLinkItems, db.wordNoteItems]
  return db.transaction('rw', tables, async () => {
    await db.cards.delete(cardId)
    if (excerptCreated) return deleteStagedWord(wordId)
    const previous = previousCardId === undefined ? null : await db.cards.get(previousCardId)
    await db.stagedWords.update(wordId, { cardId: previous?.id ?? null })
  })
}

/**
 * Makes a card from a staged word, in a wordbook or else in its book's deck for the day on which it
 * was saved. A word that has a card keeps it. Null without a sense or when the word is gone.
 */
export async function createCardFromSelections(
  stagedWordId: number,
  selections: SenseSelection[],
  wordbookDeckId?: number | null,
): Promise<CardFromWord | null> {
  if (!selections.length) return null
  const made = await db.transaction('rw', cardTables, async () => {
    const saved = await db.stagedWords.get(stagedWordId)
    if (!saved) return undefined
    const known = saved.cardId == null ? undefined : await db.cards.get(saved.cardId)
    const card: CardFromWord = known
      ? { cardId: known.id, childDeckId: known.deckId, found: true }
      : await makeCard(saved, selections, wordbookDeckId)
    return { word: saved.word, card }
  })
  if (!made) return null
  fetchPronunciations([made.word])
  return made.card
}

export async function undoCardifyAction({ kind, wordId, cardId }: CardifyAction): Promise<void> {
  if (kind !== 'card' || cardId == null) return
  await db.transaction('rw', db.cards, db.stagedWords, async () => {
    await db.cards.delete(cardId)
    await db.stagedWords.update(wordId, { cardId: null })
  })
}

/** The two sides of a card for a word; stored cards are found again by their front. */
export function wordCardSides(
  word: string,
  phonetic: string | undefined,
  definitions: CardDefinition[],
): { front: string; back: string } {
  const soundFilename = pronunciationFileName(word)
  return {
    front: wordCardFront(word),
    back: buildSummaryHtml({ word, phonetic, definitions, soundFilename }),
  }
}

/** A front is HTML, and a word may come from any book or pasted text. */
export function wordCardFront(word: string): string {
  return escapeHtml(`[sound:${pronunciationFileName(word)}]${word}`)
}

export function definitionOf(sense: SenseSelection): CardDefinition {
  const { pos, text, exampleEn, exampleZh, senseNote } = sense
  return {
    pos,
    text,
    ...(exampleEn && { example: exampleEn }),
    ...(exampleZh && { exampleTranslation: exampleZh }),
    ...(senseNote && { senseNote }),
  }
}

/**
 * Gets the sounds of words ready in the background; the player tries again when that fails. One after
 * another, or a long list would keep a word that the user plays meanwhile waiting.
 */
export async function fetchPronunciations(words: string[]): Promise<void> {
  for (const word of words) await getPronunciationUrl(word).catch(() => {})
}

async function makeCard(
  saved: StagedWord,
  selections: SenseSelection[],
  wordbookDeckId?: number | null,
): Promise<CardFromWord> {
  const { id, word, phonetic, bookTitle, exampleSentence, createdAt } = saved
  const childDeckId =
    wordbookDeckId ?? (await ensureDeckForBook(bookTitle, dateKey(createdAt))).childDeckId
  const definitions = selections.map(definitionOf)
  const { front, back } = wordCardSides(word, phonetic, definitions)
  const { groups, note } = await buildCardLinkInfo(saved)
  const cardId = await addCard(childDeckId, front, back, {
    definitions: JSON.stringify(definitions),
    ...(exampleSentence && {
      contextSentence: exampleSentence,
      contextSentences: [exampleSentence],
    }),
    ...(wordbookDeckId == null && { source: bookTitle }),
    phonetic,
    createdAt,
    ...(note && { notes: note }),
    ...(groups.length && { wordLinks: JSON.stringify(groups) }),
  })
  await db.stagedWords.update(id, { cardId })
  return { cardId, childDeckId }
}
