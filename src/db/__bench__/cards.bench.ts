/*
 * Pairs card operations of the database layer with the plain IndexedDB requests that fetch or
 * write comparable data. The setup fills the database if needed and collects the ids, so that the
 * bare side need not search for them while it is measured.
 */
import type { Bench } from '../../../scripts/bench/bench'
import { fillDatabase, YEARS_OF_STUDY } from '../../../tests/fixtures/database'
import {
  type Card,
  db,
  getAllDeckStats,
  getCardsByDeckPaginated,
  getDescendantDeckIds,
  rateCard,
} from '../database'
import { bareTransaction } from './bareTransaction'

const BOOK = 101
let deckIds: number[] = []
let pageIds: number[] = []
let card: Card

async function setup(): Promise<void> {
  // Filling is skipped when the card count already matches, so benches can share one filled
  // database.
  if ((await db.cards.count()) !== YEARS_OF_STUDY.cards) await fillDatabase(YEARS_OF_STUDY)
  deckIds = [BOOK, ...(await getDescendantDeckIds(BOOK))]
  const page = await getCardsByDeckPaginated(BOOK)
  pageIds = page.cards.map(({ id }) => id)
  card = page.cards[0]!
}

export const deckPage: Bench = {
  name: 'cards: one page of a book deck',
  setup,
  ours: () => getCardsByDeckPaginated(BOOK),
  bare: () =>
    bareTransaction('readonly', ['cards'], ([cards]) => {
      // Keys alone are read for whole decks; full records are read just for the cards of the page.
      for (const id of deckIds) cards!.index('deckId').getAllKeys(id)
      for (const id of pageIds) cards!.get(id)
    }),
}

export const deckCounts: Bench = {
  name: 'cards: the counts of all decks',
  setup,
  ours: getAllDeckStats,
  bare: () =>
    bareTransaction('readonly', ['cards'], ([cards]) => cards!.index('deckId').getAllKeys()),
}

export const rating: Bench = {
  name: 'cards: a rating',
  rounds: 100,
  setup,
  ours: () => rateCard(card, 3),
  bare: () =>
    bareTransaction('readwrite', ['cards', 'revlogs'], ([cards, revlogs]) => {
      // The write waits for the read within the same transaction, as a rating depends on the
      // stored card.
      cards!.get(card.id).onsuccess = () => cards!.put(card)
      revlogs!.add({
        cardId: card.id,
        ease: 3,
        interval: 1,
        lastInterval: 1,
        easeFactor: 2.5,
        reviewAt: 1,
      })
    }),
}
