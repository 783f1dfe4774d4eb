import {
  type Card,
  type CardDefinition,
  cardWordOf,
  parseCardBack,
  type WordLinkGroup,
} from '../../db/database'
import { isText, parseJson } from '../../utils/json'
import { soundNamesIn } from '../../utils/markup/mediaNames'
import { parseWordLinkGroups } from './linkGroups'

/** A sentence that the user met in a book. */
export interface BookSentence {
  text: string
  bookId: number
  cfi: string
  inflection?: string
  bookTitle?: string
}

/** What the sections under a card's back are made of. */
export interface CardBackData<Sentence extends BookSentence = BookSentence> {
  word: string
  phonetic?: string
  soundFilename?: string
  definitions?: CardDefinition[]
  contextSentence?: string
  /** Every sentence of the word; the place is known while the staged word exists. */
  contextSentences?: { text: string; place?: Sentence }[]
  example?: string
  exampleTranslation?: string
  extraExample?: string
  /** Title of the book. */
  source?: string
  notes?: string
  wordLinks: WordLinkGroup[]
  /** The form in which the word was met. */
  inflection?: string
}

/** The sentences of the card's staged words stand in for those stored with the card. */
export function cardToBackDetail<Sentence extends BookSentence>(
  card: Card,
  sentences: Sentence[] = [],
): CardBackData<Sentence> {
  const { phonetic, contextSentence, example, exampleTranslation, extraExample } = card
  const placed = sentences.map((place) => ({ text: place.text, place }))
  const own = (card.contextSentences ?? []).map((text) => ({ text }))
  return {
    word: cardWordOf(card),
    phonetic,
    soundFilename: soundNamesIn(card.front)[0],
    definitions: parseCardDefinitions(card),
    contextSentence,
    contextSentences: placed.length > 0 ? placed : own,
    example,
    exampleTranslation,
    extraExample,
    source: card.source,
    notes: card.notes,
    wordLinks: parseWordLinkGroups(card.wordLinks),
  }
}

export function parseCardDefinitions({
  definitions,
  back,
}: Pick<Card, 'definitions' | 'back'>): CardDefinition[] {
  const stored = parseJson(definitions)
  const usable = Array.isArray(stored) ? stored.filter((entry) => isText(entry?.text)) : []
  return usable.length > 0 ? usable : (parseCardBack(back).definitions ?? [])
}
