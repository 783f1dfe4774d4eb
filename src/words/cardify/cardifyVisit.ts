import {
  type CardFromWord,
  type CardifyAction,
  type CardLinkInfo,
  cardifiedKey,
  normalizeSentence,
  type StagedWord,
} from '../../db/database'
import type { ChosenSense } from '../editor/cardifyDrafts'
import type { WordbookChoice } from '../wordbook/NewWordbookForm'
import type { WordCandidates } from './wordCandidates'

export type CardifyResult = 'card' | 'skip' | 'deleted'

/** Where a visit stands; this much survives a trip to the reader or the notebook. */
export interface CardifyPlace {
  index: number
  createdCount: number
  skippedCount: number
}

/** The last card or skip, with the place before it. */
interface CardifyUndoRecord {
  entry: CardifyAction
  place: CardifyPlace
}

/** What the editors need beside the words themselves. */
interface WordFacts {
  /** Of the words up to a little after the current one. */
  candidates: WordCandidates
  /** By `cardifiedKey`. */
  cardifiedSenses: ReadonlyMap<string, ReadonlySet<string>>
  linkInfo: ReadonlyMap<number, CardLinkInfo>
}

/** One walk through the staged words that have no card. */
export interface CardifyVisit extends CardifyPlace, WordFacts {
  words: StagedWord[]
  /** By staged word. */
  processed: ReadonlyMap<number, CardifyResult>
  /** The senses of the last card made for a word's text. */
  carried: ReadonlyMap<string, ChosenSense[]>
  /** The wordbook chosen for the current word; null for the deck of its book. */
  destination: WordbookChoice | null
  lastDeckId: number | null
  undo: CardifyUndoRecord | null
  /** Which way the current word came in. */
  direction: 1 | -1
}

export function startVisit(
  words: StagedWord[],
  place: CardifyPlace,
  facts: WordFacts,
): CardifyVisit {
  return {
    ...place,
    ...facts,
    words,
    processed: new Map(),
    carried: new Map(),
    destination: null,
    lastDeckId: null,
    undo: null,
    direction: 1,
  }
}

/** Undefined when every word is processed. */
export function currentWord({ words, index, processed }: CardifyVisit): StagedWord | undefined {
  return processed.size < words.length ? words[index] : undefined
}

export function placeOf({ index, createdCount, skippedCount }: CardifyPlace): CardifyPlace {
  return { index, createdCount, skippedCount }
}

export function goToWord(visit: CardifyVisit, index: number): CardifyVisit {
  if (index === visit.index) return visit
  return { ...visit, index, destination: null, direction: index > visit.index ? 1 : -1 }
}

export function afterCard(
  visit: CardifyVisit,
  senses: ChosenSense[],
  { cardId, childDeckId, found }: CardFromWord,
): CardifyVisit {
  const word = visit.words[visit.index]!
  const known = visit.cardifiedSenses.get(cardifiedKey(word.bookTitle, word.word)) ?? []
  const added = senses.map(({ text }) => normalizeSentence(text))
  return moveOn(
    {
      ...withCardifiedSenses(visit, word, new Set([...known, ...added])),
      createdCount: visit.createdCount + 1,
      lastDeckId: found ? visit.lastDeckId : childDeckId,
      carried: new Map(visit.carried).set(word.word, senses),
      undo: {
        // A card that was there already may have been studied and is not taken back.
        entry: { kind: 'card', wordId: word.id, ...(!found && { cardId }) },
        place: placeOf(visit),
      },
    },
    'card',
  )
}

export function afterSkip(visit: CardifyVisit): CardifyVisit {
  const entry = { kind: 'skip', wordId: visit.words[visit.index]!.id } as const
  const undo = { entry, place: placeOf(visit) }
  return moveOn({ ...visit, skippedCount: visit.skippedCount + 1, undo }, 'skip')
}

export function afterUndo(visit: CardifyVisit): CardifyVisit {
  if (!visit.undo) return visit
  const { place } = visit.undo
  const { id, word } = visit.words[place.index]!
  return {
    ...goToWord(visit, place.index),
    ...place,
    processed: withoutKey(visit.processed, id),
    carried: withoutKey(visit.carried, word),
    undo: null,
    direction: -1,
  }
}

/** Goes to the next open word, wrapping round. Without a result the current one stays open. */
export function moveOn(visit: CardifyVisit, result?: CardifyResult): CardifyVisit {
  const { words, index } = visit
  const processed = result
    ? new Map(visit.processed).set(words[index]!.id, result)
    : visit.processed
  const isOpen = ({ id }: StagedWord) => !processed.has(id)
  const later = words.findIndex((word, at) => at > index && isOpen(word))
  const next = later >= 0 ? later : words.findIndex(isOpen)
  return { ...goToWord(visit, next >= 0 ? next : index), processed, direction: 1 }
}

export function withCardifiedSenses(
  visit: CardifyVisit,
  { bookTitle, word }: StagedWord,
  senses: ReadonlySet<string>,
): CardifyVisit {
  const cardifiedSenses = new Map(visit.cardifiedSenses).set(cardifiedKey(bookTitle, word), senses)
  return { ...visit, cardifiedSenses }
}

function withoutKey<Key, Value>(map: ReadonlyMap<Key, Value>, key: Key): Map<Key, Value> {
  const rest = new Map(map)
  rest.delete(key)
  return rest
}
