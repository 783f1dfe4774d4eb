/*
 * Checks the two ways to page through new cards, directly by `randomOrder` and through an index
 * built beforehand, as well as the renumbering of that order. The direct way resumes after the
 * last order seen. The index holds ids only, so its pages must look up the cards again and drop
 * those that have gone or are no longer new.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import {
  buildNewCardIndex,
  CardType,
  countNewCardsAfter,
  type Deck,
  db,
  fetchNewCardPage,
  fetchNewCardPageFromIndex,
  reindexNewCardOrder,
} from '../../database'

const decks: Deck[] = [
  { id: 1, name: 'Emma', description: '', createdAt: 0 },
  { id: 2, name: 'Emma::2024-05-01', description: '', createdAt: 0 },
  { id: 3, name: 'Persuasion', description: '', createdAt: 0 },
]

const range = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => from + i)

beforeEach(() => db.cards.clear())

test('pages follow the order of introduction past the cards of other decks', async () => {
  // Deck 1 gets the even orders 238 down to 0, so its introduction runs against the ids. Deck 3
  // gets the odd orders 3 to 21, which lie between them.
  await db.cards.bulkAdd([
    ...range(1, 120).map((id) => makeCard({ id, randomOrder: 240 - 2 * id })),
    ...range(201, 210).map((id) => makeCard({ id, deckId: 3, randomOrder: 2 * id - 399 })),
    makeCard({ id: 300, type: CardType.Review }),
  ])
  // Below the lowest order, 0, so that the first card is not skipped.
  let cursor = -5
  const sizes: number[] = []
  const seen: number[] = []
  for (let page = await fetchNewCardPage([1], cursor); page.length > 0; ) {
    sizes.push(page.length)
    seen.push(...page.map(({ id }) => id))
    // The cursor is exclusive: the next page starts after this order, without repeating its card.
    cursor = page.at(-1)!.randomOrder
    page = await fetchNewCardPage([1], cursor)
  }
  expect(sizes).toEqual([50, 50, 20])
  expect(seen).toEqual(range(1, 120).reverse())
  // Card 204 has the order 9 itself and is left out; card 205 follows with 11.
  expect(await fetchNewCardPage([3], 9)).toMatchObject(range(205, 210).map((id) => ({ id })))

  // Orders above 199 belong to ids 1 to 20. The last argument caps the count, as the next two
  // calls show.
  expect(await countNewCardsAfter([1], 199, 100)).toBe(20)
  expect(await countNewCardsAfter([1], 199, 7)).toBe(7)
  expect(await countNewCardsAfter([1], -1, 0)).toBe(0)
})

test('the index lists the new cards of each root in their order', async () => {
  const dayDecks = range(100, 199).map((id) => ({
    ...decks[0]!,
    id,
    name: `day ${id}`,
    parentId: 3,
  }))
  await db.cards.bulkAdd([
    makeCard({ id: 1, deckId: 2, randomOrder: 9, createdAt: 50 }),
    makeCard({ id: 2, deckId: 1, randomOrder: 3, createdAt: 70 }),
    makeCard({ id: 3, deckId: 1, type: CardType.Review }),
    makeCard({ id: 4, deckId: 77 }),
    ...range(1000, 1299).map((id) => makeCard({ id, deckId: 100 + ((id * 7) % 100) })),
  ])
  // Deck 2 has no `parentId` and belongs to root 1 by its name. Card 2 precedes card 1 because its
  // order is 3 against 9. Deck 77 and root 8 are unknown and leave no entry, so the total is 2 +
  // 300.
  const index = await buildNewCardIndex([...decks, ...dayDecks], [1, 3, 8])
  expect(index).toEqual({
    byRoot: new Map([
      [1, [2, 1]],
      [3, range(1000, 1299)],
    ]),
    total: 302,
    firstNewAt: new Map([
      [1, 70],
      [3, 1000],
    ]),
  })
  // The index is not rebuilt after this, so it still lists the deleted card.
  await db.cards.delete(2)
  expect(await fetchNewCardPageFromIndex(index, 1, 0)).toMatchObject([{ id: 1 }])
  // This page covers the deleted card only and is not filled up with the next one.
  expect(await fetchNewCardPageFromIndex(index, 1, 0, 1)).toEqual([])
  await db.cards.update(1, { type: CardType.Learn })
  expect(await fetchNewCardPageFromIndex(index, 1, 0)).toEqual([])
  expect(await fetchNewCardPageFromIndex(index, 8, 0)).toEqual([])
})

test('renumbering follows creation, then id, and touches new cards only', async () => {
  const undated = makeCard({ id: 4 })
  await db.cards.bulkAdd([
    makeCard({ id: 1, createdAt: 30 }),
    makeCard({ id: 2, createdAt: 10, type: CardType.Review, randomOrder: 77 }),
    makeCard({ id: 3, createdAt: 10 }),
    { ...undated, createdAt: undefined as never },
    makeCard({ id: 5, createdAt: 10 }),
  ])
  expect(await reindexNewCardOrder(3)).toBe(4)
  // The card without a creation time comes first with 0, then cards 3 and 5 of equal age by id,
  // then card 1. Card 2 is no new card and keeps 77.
  const orders = (await db.cards.toArray()).map(({ randomOrder }) => randomOrder)
  expect(orders).toEqual([3, 77, 1, 0, 2])
})

test('a renumbering that fails leaves the whole former order', async () => {
  await db.cards.bulkAdd(range(1, 6).map((id) => makeCard({ id, randomOrder: 10 - id })))
  // Fails at the last card, when others may already have been written; those changes must be
  // undone with it.
  const failAtLast = (_: object, id: number) => {
    if (id === 6) throw new Error('disk full')
  }
  db.cards.hook('updating', failAtLast)
  await expect(reindexNewCardOrder(2)).rejects.toThrow('disk full')
  // The hook sits on the database that all tests of the file share, so it has to go once the
  // failure has been seen.
  db.cards.hook('updating').unsubscribe(failAtLast)
  const orders = (await db.cards.toArray()).map(({ randomOrder }) => randomOrder)
  expect(orders).toEqual([9, 8, 7, 6, 5, 4])
})
