/*
 * Brings stored cards to newer shapes, each step rewriting the table within the transaction passed
 * in. Steps build on earlier ones: the memory state is worked out from the type and from an
 * interval in seconds, which the conversion of the first cards provides. Two steps write
 * `randomOrder`, so the one that runs last decides the order.
 */
import type { Transaction } from 'dexie'
import { clamp } from '../../utils/clamp'
import { type Card, CardQueue, CardType, SEC_PER_DAY } from '../records'

const WRITE_SLICE = 2000

/** The first cards counted their interval in minutes and knew no types. */
export async function convertFirstCards(transaction: Transaction): Promise<void> {
  await cardsOf(transaction).modify((card) => {
    const interval = (card.interval ?? 0) * 60
    // Both must be zero for a new card. One with 0 repetitions but an interval of 10 minutes, now
    // 600 seconds, goes to learning instead.
    if (card.repetitions === 0 && interval === 0) {
      card.type = CardType.New
      card.queue = CardQueue.New
    } else if (card.repetitions <= 1) {
      card.type = CardType.Learn
      card.queue = CardQueue.Learn
    } else {
      card.type = CardType.Review
      card.queue = CardQueue.Review
    }
    card.lapses = 0
    card.lastReviewAt = Math.max(card.nextReviewAt ?? 0, 0)
    card.learnStep = 0
    card.originalInterval = 0
    card.interval = interval
  })
}

export async function addTemplateCss(transaction: Transaction): Promise<void> {
  await cardsOf(transaction).modify({ templateCss: '' })
}

/** Review cards get a memory state estimated from the interval and ease of the former algorithm. */
export async function addMemoryState(transaction: Transaction): Promise<void> {
  await cardsOf(transaction).modify((card) => {
    card.stability = 0
    card.difficulty = 5
    // An interval of 10 days gives a stability of 10, and an ease of 2.5 a difficulty of 5; a
    // lower ease means a harder card. Other cards keep stability 0, which the scheduler treats as
    // having no memory state.
    if (card.type === CardType.Review && card.interval > 0) {
      card.stability = card.interval / SEC_PER_DAY
      card.difficulty = clamp(10 - 2 * card.easeFactor, 1, 10)
    }
  })
}

export async function addGuids(transaction: Transaction): Promise<void> {
  await cardsOf(transaction).modify({ guid: '' })
}

export async function shuffle(transaction: Transaction): Promise<void> {
  const random = new Uint32Array(1)
  await cardsOf(transaction).modify((card) => {
    // Dividing a 32-bit integer by 2 ** 32 gives a fraction from 0 up to but not including 1.
    card.randomOrder = crypto.getRandomValues(random)[0]! / 2 ** 32
  })
}

/** New cards are introduced in the order in which they were made. */
export async function numberByCreation(transaction: Transaction): Promise<void> {
  const table = transaction.table<Card, number>('cards')
  const cards = await table.toArray()
  // Cards without a creation time sort first, and ids settle ties, so the numbering is the same on
  // each run.
  cards.sort((a, b) => (a.createdAt ?? 0) - (b.createdAt ?? 0) || a.id - b.id)
  for (let start = 0; start < cards.length; start += WRITE_SLICE) {
    const slice = cards.slice(start, start + WRITE_SLICE)
    // Numbers run on across slices: the second one starts at 2000. Cards of every type get one,
    // not just new cards.
    await table.bulkPut(slice.map((card, index) => ({ ...card, randomOrder: start + index })))
  }
}

function cardsOf(transaction: Transaction) {
  return transaction.table<Card, number>('cards').toCollection()
}
