/*
 * Checks how decks nest, which are studied, what they count and how decks for books and card packs
 * are made or split, all against an in-memory IndexedDB. One list of decks is passed straight to
 * the functions that take an array and is also stored anew before each test for those that read
 * the database. A test may therefore change the stored decks, but not the list itself. The fake is
 * imported first because Dexie looks for IndexedDB when it loads.
 */
import 'fake-indexeddb/auto'
import { liveQuery } from 'dexie'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { addDays } from '../../../utils/time/days'
import {
  addCard,
  buildDeckTree,
  buildScopeIndex,
  type Card,
  CardQueue,
  CardType,
  type Deck,
  type DeckTreeNode,
  db,
  ensureArchivedDeck,
  ensureDeckForBook,
  ensureImportDeckPath,
  getAllDeckStats,
  getDeckDepth,
  getDescendantDeckIds,
  getDisplayName,
  getParentName,
  isCardDue,
  isSwitchableDeck,
  normalizeSelectedDeckId,
  rateCard,
  resolveRootDeckId,
  resolveStudyScope,
  separateBookDecks,
} from '../../database'

function deck(id: number, name: string, parentId?: number, source?: Deck['source']): Deck {
  return { id, name, description: '', createdAt: id, parentId, source }
}

/**
 * Decks 3 to 5 nest by name alone, 6 names a parent that does not exist, 10 and 11 are each
 * other's parent, and 12 looks like a part of 3 but is a wordbook.
 */
const decks = [
  deck(1, 'Novel', undefined, 'book'),
  deck(2, '2024-05-01', 1, 'book'),
  deck(3, 'Old'),
  deck(4, 'Old::Part'),
  deck(5, 'Old::Part::Deep'),
  deck(6, 'Lost::Child'),
  deck(7, 'Words', undefined, 'custom'),
  deck(8, 'Unit 1', 7, 'custom'),
  deck(9, 'Atlas', undefined, 'book'),
  deck(10, 'Round', 11),
  deck(11, 'About', 10),
  deck(12, 'Old::My own', undefined, 'custom'),
]

beforeEach(async () => {
  // The ids are fixed, so adding the decks to a table that still holds them would fail.
  await db.decks.clear()
  await db.cards.clear()
  await db.decks.bulkAdd(decks)
})

// Empty parts are dropped, so "A::::B" has depth 2. Nothing is left of "::", which gives depth 0
// and the whole name for display.
test.each([
  ['A', null, 'A', 1],
  ['A::B::C', 'A::B', 'C', 3],
  ['A::::B', 'A', 'B', 2],
  ['::', null, '::', 0],
])('the path of %s', (name, parent, display, depth) => {
  expect([getParentName(name), getDisplayName(name), getDeckDepth(name)]).toEqual([
    parent,
    display,
    depth,
  ])
})

// Selecting a day selects its book, while a unit of a wordbook stays selected itself. An id
// without a deck comes back unchanged.
test.each([
  ['a day of a book', 2, 1, 1],
  ['an old nested deck', 5, 3, 5],
  ['a nested name without a parent', 6, 6, 6],
  ['a unit of a wordbook', 8, 7, 8],
  ['a wordbook named like a part', 12, 12, 12],
  ['an unknown deck', 99, 99, 99],
])('the root of %s and what selecting it means', (_, id, root, selected) => {
  expect(resolveRootDeckId(id, decks)).toBe(root)
  expect(normalizeSelectedDeckId(id, decks)).toBe(selected)
})

test('decks below are found by parents and by names, even in a circle', async () => {
  expect(await getDescendantDeckIds(1)).toEqual([2])
  expect(await getDescendantDeckIds(3)).toEqual([4, 5])
  // Decks 10 and 11 lead to each other, so the walk has to end by itself and leave out the deck it
  // began with.
  expect(await getDescendantDeckIds(10)).toEqual([11])
  expect(await getDescendantDeckIds(99)).toEqual([])
  const scope = await buildScopeIndex([7, 99, 3])
  expect(scope.all).toEqual([7, 8, 3, 4, 5])
  expect([...scope.byRoot.keys()]).toEqual([7, 3])
})

test.each([
  ['no wordbook', null, [1, 9]],
  ['a wordbook', 7, [7]],
  ['a book', 1, [1, 9]],
  ['a part of a wordbook', 8, [1, 9]],
  ['a deck that is gone', 99, [1, 9]],
])('with %s active the study scope is', (_, active, scope) => {
  // Only a wordbook at the root narrows the scope to itself. The list is reversed to show that the
  // order of the result does not follow that of the input.
  expect(resolveStudyScope([...decks].reverse(), active)).toEqual(scope)
})

test('counts agree with a walk over all cards', async () => {
  const now = new Date('2024-05-10T12:00').getTime()
  // Without fake timers this replaces only the date, so the timers that the in-memory database
  // needs keep running.
  vi.setSystemTime(now)
  onTestFinished(() => void vi.useRealTimers())
  // One minute from now is still today, so a review with that time is due already; -1 marks a
  // suspended card, which no count may hold.
  const times = [-1, 0, now - 5, now + 60_000, addDays(now, -2), addDays(now, 1), addDays(now, 3)]
  const cards: Partial<Card>[] = []
  // No deck 77 is stored, so its cards must not turn up in any count.
  for (const deckId of [1, 2, 3, 5, 8, 77]) {
    for (const type of Object.values(CardType)) {
      for (const queue of Object.values(CardQueue)) {
        for (const nextReviewAt of times) {
          // Only new cards were never scheduled.
          if (nextReviewAt || !type) cards.push({ deckId, type, queue, nextReviewAt })
        }
      }
    }
  }
  await db.cards.bulkAdd(cards as Card[])
  const { dueCounts, cardCounts } = await getAllDeckStats()

  const expected = (ids: number[]) => {
    const live = (cards as Card[]).filter((c) => ids.includes(c.deckId) && c.nextReviewAt !== -1)
    // Learning cards count as due whatever their time, as they do in the counts under test;
    // reviews have to pass `isCardDue`.
    const learning = live.filter(({ type }) => type === CardType.Learn || type === CardType.Relearn)
    const review = live
      .filter(({ type, queue }) => type === CardType.Review && queue === CardQueue.Review)
      .filter((card) => isCardDue(card, now))
    return {
      totalCount: live.length,
      newCount: live.filter(({ type, queue }) => !type && !queue).length,
      learnCount: learning.length,
      reviewCount: review.length,
      due: learning.length + review.length,
    }
  }
  // Each list is a whole subtree, headed by the deck that is checked: 4 has no cards of its own
  // and must show those of 5.
  for (const ids of [[1, 2], [2], [3, 5], [4, 5], [5], [7, 8], [9]]) {
    const { due, ...counts } = expected(ids)
    expect(cardCounts.get(ids[0]!)).toEqual(counts)
    expect(dueCounts.get(ids[0]!)).toBe(due)
  }
})

test('a screen that shows the counts learns of a rating', async () => {
  const id = await addCard(2, 'run', '')
  const seen: (number | undefined)[] = []
  const subscription = liveQuery(getAllDeckStats).subscribe(({ dueCounts }) => {
    seen.push(dueCounts.get(1))
  })
  // The first answer has to arrive before the rating, or the query might see only the rated card.
  // The card lies in deck 2, so deck 1 shows that the change reaches the deck above.
  await waitFor(() => expect(seen).toEqual([0]))
  await rateCard((await db.cards.get(id))!, 0)
  await waitFor(() => expect(seen.at(-1)).toBe(1))
  subscription.unsubscribe()
})

test('the deck tree nests both kinds and sorts by name', () => {
  const lines: string[] = []
  const print = (nodes: DeckTreeNode[]) => {
    for (const { deck, depth, dueCount, children } of nodes) {
      lines.push(`${depth} ${deck.name} ${dueCount}`)
      print(children)
    }
  }
  const more = [deck(13, 'Orphan', 50), deck(14, 'Unit 10', 7), deck(15, 'Unit 2', 7)]
  // Only deck 2 is given a due count, and its parent still prints 0: the tree shows the counts as
  // passed and adds nothing up.
  print(buildDeckTree([...decks, ...more], new Map([[2, 3]])))
  expect(lines).toEqual([
    '1 Atlas 0',
    '2 Lost::Child 0',
    '1 Novel 0',
    '2 2024-05-01 3',
    '1 Old 0',
    '2 Old::Part 0',
    '3 Old::Part::Deep 0',
    '2 Old::My own 0',
    '0 Orphan 0',
    '1 Words 0',
    '2 Unit 1 0',
    '2 Unit 2 0',
    '2 Unit 10 0',
  ])
})

test.each([
  ['wordbook', 'custom'],
  ['card pack', 'import'],
] as const)("a book's cards stay out of a %s that bears its title", async (_, source) => {
  await db.decks.update(7, { source })
  const made = await ensureDeckForBook('Words')
  expect(await ensureDeckForBook('Words')).toEqual(made)
  expect(await getDescendantDeckIds(7)).toEqual([8])
  expect(resolveStudyScope(await db.decks.toArray(), null)).toContain(made.parentDeckId)

  // Former versions put them there, and a wordbook can be renamed.
  await db.decks.bulkAdd([deck(50, '2024-05-01', 7, 'book'), deck(51, '2024-05-02', 7, 'book')])
  // The card's source decides where its day goes: 51 moves under the deck of "Novel", while 50,
  // which has no cards, goes to the book deck made for "Words".
  await addCard(51, 'run', '', { source: 'Novel' })
  await separateBookDecks()
  expect(await getDescendantDeckIds(7)).toEqual([8])
  expect(await getDescendantDeckIds(made.parentDeckId)).toContain(50)
  expect(await getDescendantDeckIds(1)).toEqual([2, 51])
})

test.each([
  ['book', 'book'],
  ['wordbook', 'custom'],
] as const)('a pack has a deck of its own beside a %s of that name', async (_, source) => {
  await db.decks.update(7, { source })
  const unit = await ensureImportDeckPath('Words::Pack')
  // Asking again for the same path must find the unit instead of making a second one.
  expect(await ensureImportDeckPath('Words::Pack')).toBe(unit)
  const pack = await ensureImportDeckPath('Words')
  expect(await getDescendantDeckIds(pack)).toEqual([unit])
  expect(await getDescendantDeckIds(7)).toEqual([8])
  expect(isSwitchableDeck((await db.decks.get(pack))!)).toBe(true)
})

test("a pack that was put into a book's deck gets its own", async () => {
  await db.decks.bulkAdd([deck(50, 'Novel::Unit', 1, 'import')])
  const own = await addCard(1, 'own', '')
  // The guid marks this card as part of a pack; the card without one has to stay in the book's
  // deck.
  const packed = await addCard(1, 'packed', '', { guid: 'a#0' })
  await separateBookDecks()
  expect(await getDescendantDeckIds(1)).toEqual([2])
  const pack = (await db.cards.get(packed))!.deckId
  expect(await db.decks.get(pack)).toMatchObject({ name: 'Novel', source: 'import' })
  expect(await getDescendantDeckIds(pack)).toEqual([50])
  expect(await db.cards.get(own)).toMatchObject({ deckId: 1 })
})

test('decks made on demand are made once', async () => {
  // Both calls start before either has made a deck, so looking first and adding later in separate
  // steps could make two.
  const made = await Promise.all([
    ensureDeckForBook('Emma', '2024-05-02'),
    ensureDeckForBook('Emma', '2024-05-02'),
  ])
  expect(made[0]).toEqual(made[1])
  // A deck of a former version serves as the book's root and is studied from then on.
  expect((await ensureDeckForBook('Old')).parentDeckId).toBe(3)
  expect(resolveStudyScope(await db.decks.toArray(), null)).toContain(3)
  expect(await ensureArchivedDeck()).toBe(await ensureArchivedDeck())
})
