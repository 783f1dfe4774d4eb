import { useCallback, useState } from 'react'
import { type Card, cardWordOf, db, numberDuplicateCardWords } from '../../db/database'
import { useLoaded } from '../../ui/useLoaded'

type CardWord = Pick<Card, 'id' | 'word' | 'front'>

/** Cards read at once; a whole large deck would stall the list's scrolling. */
const READ_BATCH = 250

const NO_NUMBERS: ReadonlyMap<number, number> = new Map()

/** The numbers of cards that share their word. A card's word never changes, so each is read once. */
export function useDuplicateNumbers(cardIds: number[]): ReadonlyMap<number, number> {
  const [words] = useState(() => new Map<number, CardWord>())
  const numberCards = useCallback(
    async (signal: AbortSignal) => {
      const unread = cardIds.filter((id) => !words.has(id))
      for (let start = 0; start < unread.length && !signal.aborted; start += READ_BATCH) {
        for (const card of await db.cards.bulkGet(unread.slice(start, start + READ_BATCH))) {
          if (card) words.set(card.id, { id: card.id, word: cardWordOf(card), front: '' })
        }
      }
      return numberDuplicateCardWords(cardIds.flatMap((id) => words.get(id) ?? []))
    },
    [cardIds, words],
  )
  return useLoaded(numberCards, 'duplicateNumbers', { keepValue: true }).value ?? NO_NUMBERS
}
