import { outsideLiveQuery } from '../outsideLiveQuery'
import { type Card, db } from '../schema'
import { type PackedNumbers, packNumbers, readCopy, storeCopy } from './copyDatabase'
import { readRows } from './readRows'

type CardFront = Pick<Card, 'id' | 'front'>

interface PackedFronts {
  id: PackedNumbers
  front: string[]
}

const NO_FRONTS: PackedFronts = { id: new Uint8Array(), front: [] }

/** With fewer new cards the copy is not renewed: they are read from their table each time. */
const FEWEST_TO_COPY = 250

/** Of all cards; those that the copy has need not be read. */
export function getCardFronts(): Promise<CardFront[]> {
  return outsideLiveQuery(async () => {
    const copy = await readCopy('fronts', NO_FRONTS)
    const { id, front } = copy.columns
    const fronts = new Map(Array.from(id, (cardId, at) => [cardId, front[at]!]))
    const ids = await db.cards.toCollection().primaryKeys()
    const missing = ids.filter((cardId) => !fronts.has(cardId))
    for (const card of await readRows(db.cards, missing, pickFront)) fronts.set(card.id, card.front)
    const cards = ids.flatMap((cardId) => {
      const cardFront = fronts.get(cardId)
      return cardFront === undefined ? [] : { id: cardId, front: cardFront }
    })
    if (missing.length >= FEWEST_TO_COPY) {
      const columns = {
        id: packNumbers(cards.map((card) => card.id)),
        front: cards.map((card) => card.front),
      }
      await storeCopy({ ...copy, columns })
    }
    return cards
  })
}

function pickFront({ id, front }: Card): CardFront {
  return { id, front }
}
