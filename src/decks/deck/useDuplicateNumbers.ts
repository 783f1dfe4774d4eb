import { useEffect, useState } from 'react'
import { type Card, cardWordOf, db, numberDuplicateCardWords } from '../../db/database'

type CardWord = Pick<Card, 'id' | 'word' | 'front'>

/** Cards read at once; a whole large deck would stall the list's scrolling. */
const READ_BATCH = 250

/** The numbers of cards that share their word. A card's word never changes, so each is read once. */
export function useDuplicateNumbers(cardIds: number[]): ReadonlyMap<number, number> {
  const [numbers, setNumbers] = useState<ReadonlyMap<number, number>>(new Map())
  const [words] = useState(() => new Map<number, CardWord>())

  useEffect(() => {
    let isCurrent = true
    async function numberCards() {
      const unread = cardIds.filter((id) => !words.has(id))
      for (let start = 0; start < unread.length && isCurrent; start += READ_BATCH) {
        for (const card of await db.cards.bulkGet(unread.slice(start, start + READ_BATCH))) {
          if (card) words.set(card.id, { id: card.id, word: cardWordOf(card), front: '' })
        }
      }
      if (isCurrent)
        setNumbers(numberDuplicateCardWords(cardIds.flatMap((id) => words.get(id) ?? [])))
    }
    numberCards().catch((error) => console.error('[useDuplicateNumbers]', error))
    return () => {
      isCurrent = false
    }
  }, [cardIds, words])

  return numbers
}
