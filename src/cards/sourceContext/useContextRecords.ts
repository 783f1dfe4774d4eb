import { useCallback } from 'react'
import { db, type StagedWord } from '../../db/database'
import { useLoaded } from '../../ui/useLoaded'

/** A sentence in which the user met a card's word, with its place in the book. */
export interface ContextRecord {
  text: string
  bookId: number
  cfi: string
  snapshotText?: string
  hlStart?: number
  hlEnd?: number
  inflection?: string
  bookTitle?: string
  stagedWordId: number
}

const NONE: ContextRecord[] = []

/** The sentences of the staged words that a card was made from, oldest first. */
export function useContextRecords(cardId: number | undefined): ContextRecord[] {
  const read = useCallback(
    async () => (cardId === undefined ? NONE : readContextRecords(cardId)),
    [cardId],
  )
  return useLoaded(read, 'contextRecords').value ?? NONE
}

async function readContextRecords(cardId: number): Promise<ContextRecord[]> {
  const words = await db.stagedWords.where('cardId').equals(cardId).toArray()
  return words
    .filter(({ exampleSentence, bookId, cfi }) => exampleSentence && bookId && cfi)
    .sort((a, b) => a.createdAt - b.createdAt)
    .map(toContextRecord)
}

export function toContextRecord(word: StagedWord): ContextRecord {
  const { id, exampleSentence, bookId, cfi, bookTitle, inflection } = word
  const { snapshotText, hlStart, hlEnd } = word
  const place = { bookId, cfi, bookTitle, inflection, snapshotText, hlStart, hlEnd }
  return { text: exampleSentence, stagedWordId: id, ...place }
}
