/*
 * Checks the choice of cards from later days that can fill a wait: by due time for `future`, by
 * stability for `mature`. `candidates` lays each test's changes over a common query, whose scope
 * is built from the decks without naming roots and so covers the two book decks but not the
 * imported one. The tests compare ids, because the order matters as much as the choice.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { addDays, startOfDay } from '../../../utils/time/days'
import {
  addRevlog,
  buildFillerScope,
  type Card,
  CardType,
  type Deck,
  db,
  FILLER_PAGE_SIZE,
  type FillerQuery,
  fetchFillerCandidates,
} from '../../database'

const now = Date.parse('2024-05-10T09:00')
/**
 * Cards due before this moment still belong to today and are no fillers.
 */
const tomorrow = addDays(startOfDay(now), 1)
const decks: Deck[] = [
  { id: 1, name: 'Emma', description: '', createdAt: 0, source: 'book' },
  { id: 2, name: '2024-05-01', description: '', createdAt: 0, source: 'book', parentId: 1 },
  { id: 3, name: 'TOEFL', description: '', createdAt: 0, source: 'import' },
]
const query: FillerQuery = { scope: buildFillerScope(decks), now }

const review = (id: number, nextReviewAt: number, fields: Partial<Card> = {}) =>
  makeCard({ id, deckId: 2, type: CardType.Review, nextReviewAt, ...fields })

const rated = (cardId: number, source?: 'article') =>
  addRevlog({
    cardId,
    ease: 3,
    reviewAt: now - 1000,
    interval: 0,
    lastInterval: 0,
    easeFactor: 2.5,
    ...(source && { source }),
  })

async function candidates(source: 'future' | 'mature', changes: Partial<FillerQuery> = {}) {
  const cards = await fetchFillerCandidates(source, { ...query, ...changes })
  return cards.map(({ id }) => id)
}

beforeEach(() => Promise.all([db.decks.bulkPut(decks), db.cards.clear(), db.revlogs.clear()]))

test('reviews of later days fill a wait, soonest due or most stable first', async () => {
  await db.cards.bulkAdd([
    review(1, tomorrow - 1),
    review(2, addDays(tomorrow, 3), { stability: 5, lapses: 2 }),
    review(3, tomorrow, { stability: 5, lapses: 1 }),
    review(4, addDays(tomorrow, 31), { stability: 90 }),
    review(5, addDays(tomorrow, 30), { stability: 1 }),
    review(6, tomorrow, { deckId: 3 }),
    review(7, tomorrow, { queue: 1 }),
    makeCard({ id: 8, deckId: 2 }),
  ])
  // Card 1 is due today, card 6 lies outside the books, card 7 fails by its queue and card 8 is
  // new. Card 4, 31 days past tomorrow, just misses the default window, while card 5 at 30 days is
  // in.
  expect(await candidates('future')).toEqual([3, 2, 5])
  // Without the window card 4 leads with a stability of 90. Cards 3 and 2 tie at 5, and the one
  // with fewer lapses and the earlier due time goes first.
  expect(await candidates('mature')).toEqual([4, 3, 2, 5])
  // Exclusion comes before the limit; otherwise card 4 would use up the single place.
  expect(await candidates('mature', { limit: 1, excludeIds: new Set([4]) })).toEqual([3])
  expect(await candidates('future', { futureWindowDays: 0 })).toEqual([3])
  // Naming a root admits a deck that is not a book.
  expect(await candidates('future', { scope: buildFillerScope(decks, [3]) })).toEqual([6])
  expect(await candidates('future', { scope: buildFillerScope([]) })).toEqual([])
})

test('a word studied today is left out wherever it stands, unless only an article asked it', async () => {
  // Words are compared without outer spaces and case, so the rating of card 2 hides card 1
  // although card 2 is in a deck out of scope.
  await db.cards.bulkAdd([
    review(1, tomorrow, { front: ' Apple ' }),
    review(2, addDays(tomorrow, 9), { deckId: 3, front: 'apple' }),
    review(3, tomorrow, { front: 'pear' }),
  ])
  await rated(2)
  // An article's rating does not count as study, so card 3 stays.
  await rated(3, 'article')
  expect(await candidates('future')).toEqual([3])
  expect(await candidates('mature', { excludeFronts: new Set(['pear']) })).toEqual([])
})

test('a limited answer is the beginning of the whole one', async () => {
  const count = 3 * FILLER_PAGE_SIZE
  const cards = (firstId: number, length: number, deckId: number) =>
    Array.from({ length }, (_, i) => {
      // The multiplication scatters the due times, so that order by id cannot pass for order by
      // due time; stability is scattered by another factor.
      const nextReviewAt = tomorrow + ((i * 37) % count)
      return review(firstId + i, nextReviewAt, { deckId, stability: (i * 53) % count })
    })
  // Between them stand many more cards that are not asked for.
  await db.cards.bulkAdd([...cards(1, count, 2), ...cards(1000, 3 * count, 3)])
  for (const source of ['future', 'mature'] as const) {
    const all = await candidates(source)
    expect(all).toHaveLength(count)
    // Stopping the reading too early, before all better cards have been seen, would show here as a
    // difference from the whole list.
    expect(await candidates(source, { limit: 20 })).toEqual(all.slice(0, 20))
  }
})
