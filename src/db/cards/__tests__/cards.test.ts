/*
 * Checks the life of cards in the database: adding, rating, undoing, deleting, paging and the
 * detail view. The tests go through the public functions and then read the tables directly, so
 * they also see what a function leaves behind. All of them share one in-memory database that is
 * emptied before each test. The fake IndexedDB has to be imported first, since Dexie looks for the
 * global one when it loads.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import {
  ARCHIVED_DECK_NAME,
  addCard,
  addRevlog,
  type Card,
  CardQueue,
  CardType,
  db,
  deleteCards,
  deleteDeck,
  fetchCardDetail,
  getAllUncardedStagedWords,
  getCardsByDeckPaginated,
  getRevlogsInRange,
  rateCard,
  type StagedWord,
  schedulingFieldsOf,
  undoRate,
} from '../../database'

const day = 86_400

// Clearing a table does not reset its key counter, so tests have to use the ids they get back and
// cannot count on 1.
beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))

/**
 * Takes the interval in days but stores seconds: 60 days become 5,184,000.
 */
function addLog(cardId: number, ease: number, reviewAt: number, days = 0) {
  return addRevlog({
    cardId,
    ease,
    reviewAt,
    interval: days * day,
    lastInterval: 0,
    easeFactor: 2.5,
  })
}

function saveWord(word: string, cardId: number | null): Promise<number> {
  return db.stagedWords.add({ word, cardId, bookId: 1, createdAt: 1 } as StagedWord)
}

test('new cards queue up behind each other, whatever their deck', async () => {
  const now = Date.now()
  // Both cards are added at once. If the last place were read and the new card stored in separate
  // transactions, both could end up with order 0.
  const ids = await Promise.all([
    addCard(1, 'a', ''),
    addCard(2, 'b', '', { createdAt: 5, definitions: '[]' }),
  ])
  const [first, second] = await db.cards.bulkGet(ids)
  expect(first).toMatchObject({ randomOrder: 0, difficulty: 5, easeFactor: 2.5, nextReviewAt: 0 })
  expect(first?.createdAt).toBeGreaterThanOrEqual(now)
  expect(second).toMatchObject({ randomOrder: 1, createdAt: 5, definitions: '[]' })
})

test('a rating writes card and log together and an undo takes both back', async () => {
  const id = await addCard(1, 'run', '')
  const before = (await db.cards.get(id))!
  const { updatedCard, revlogId } = await rateCard(before, 3, 1000)
  expect(await db.cards.get(id)).toEqual(updatedCard)
  expect(await db.revlogs.get(revlogId)).toMatchObject({ ease: 3, lastInterval: 0, reviewAt: 1000 })
  // Both ends of the range are included, so 1000 to 1000 still finds the log, while a range from
  // 1001 misses it.
  expect(await getRevlogsInRange(1000, 1000)).toHaveLength(1)
  expect(await getRevlogsInRange(1001, 2000)).toHaveLength(0)

  const article = await rateCard(updatedCard, 0, 2000, { source: 'article' })
  expect((await db.revlogs.get(article.revlogId))?.source).toBe('article')
  expect(await db.revlogs.get(revlogId)).not.toHaveProperty('source')
  // The newest rating is undone first. Each undo writes back the fields from before its own
  // rating, so in the other order the card would end in the state after the first rating.
  await undoRate(id, schedulingFieldsOf(updatedCard), article.revlogId)
  await undoRate(id, schedulingFieldsOf(before), revlogId)
  expect(await db.cards.get(id)).toEqual(before)
  expect(await db.revlogs.count()).toBe(0)
})

test('deleting archives what is mastered and removes the rest with its log', async () => {
  const [mastered, forgotten, fresh] = (await Promise.all(
    ['known', 'lost', 'new'].map((word) => addCard(1, word, '')),
  )) as [number, number, number]
  // Only the latest log by review time decides. This card failed at time 1 but passed at time 2
  // with 60 days, so it counts as mastered.
  await addLog(mastered, 0, 1)
  await addLog(mastered, 3, 2, 60)
  await addLog(forgotten, 5, 3, 30)
  // The reverse case: mastered at time 3, then failed at time 4 through an article. That last
  // failure counts, so the card is removed. The third card has no log at all and is removed too.
  await db.revlogs.update(await addLog(forgotten, 0, 4), { source: 'article' })
  const known = await saveWord('known', mastered)
  const lost = await saveWord('lost', forgotten)
  const friend = await saveWord('friend', null)
  const link = { type: 'synonym', createdAt: 1 }
  await db.wordLinkItems.bulkAdd([
    { ...link, stagedWordId: friend, linkedWord: 'known', toId: known },
    { ...link, stagedWordId: known, linkedWord: 'friend', toId: friend },
    { ...link, stagedWordId: friend, linkedWord: 'lost', toId: lost },
  ])
  await db.wordNoteItems.bulkAdd(
    [known, friend].map((stagedWordId) => ({
      stagedWordId,
      content: 'note',
      updatedAt: 1,
    })),
  )

  await deleteCards([mastered, forgotten, fresh])

  const archive = await db.decks.where('name').equals(ARCHIVED_DECK_NAME).first()
  expect(await db.cards.toArray()).toMatchObject([
    {
      id: mastered,
      front: 'known',
      deckId: archive?.id,
      nextReviewAt: -1,
      type: CardType.Review,
      queue: CardQueue.Review,
    },
  ])
  // Both logs of the archived card stay, the early failure included, while the two of the removed
  // card are gone.
  expect((await db.revlogs.toArray()).map(({ cardId }) => cardId)).toEqual([mastered, mastered])
  expect((await db.stagedWords.toArray()).map(({ word, cardId }) => [word, cardId])).toEqual([
    ['known', mastered],
    ['lost', null],
    ['friend', null],
  ])
  expect((await getAllUncardedStagedWords()).map(({ word }) => word)).not.toContain('known')
  expect([await db.wordLinkItems.count(), await db.wordNoteItems.count()]).toEqual([3, 2])
})

test('deleting a deck takes the decks below it and makes an archive only when needed', async () => {
  const deck = { description: '', createdAt: 1 }
  const root = await db.decks.add({ ...deck, name: 'Emma' })
  // One deck hangs below the root by its parent id, one by the "::" path in its name. "Emmas"
  // merely starts with the same letters and has to stay. As no deck holds a card, no archive deck
  // appears.
  await db.decks.bulkAdd([
    { ...deck, name: 'day', parentId: root },
    { ...deck, name: 'Emma::old' },
    { ...deck, name: 'Emmas' },
  ])
  await deleteDeck(root)
  expect((await db.decks.toArray()).map(({ name }) => name)).toEqual(['Emmas'])
})

test('a failing deletion leaves everything as it was', async () => {
  const id = await addCard(1, 'run', '')
  await addLog(id, 5, 1, 30)
  const fail = () => {
    throw new Error('disk full')
  }
  // The hook throws when the card is about to be moved, which is after the archive deck was
  // created. That makes the empty deck table below a proof that the whole transaction was rolled
  // back.
  db.cards.hook('updating', fail)
  await expect(deleteCards([id])).rejects.toThrow('disk full')
  // Clearing the tables does not remove hooks, so without this every later test that updates a
  // card would fail.
  db.cards.hook('updating').unsubscribe(fail)
  expect(await db.decks.count()).toBe(0)
  expect(await db.cards.get(id)).toMatchObject({ deckId: 1, nextReviewAt: 0 })
})

test('pages show every card of a deck once, newest first', async () => {
  const deck = await db.decks.add({ name: 'Emma', description: '', createdAt: 1 })
  const child = await db.decks.add({ name: 'x', description: '', createdAt: 1, parentId: deck })
  // The cards alternate between the deck and its child, so a page has to merge both by id: 250
  // cards give pages of 100, 100 and 50.
  const cards = Array.from({ length: 250 }, (_, i) => ({ deckId: i % 2 ? deck : child, front: '' }))
  const ids = await db.cards.bulkAdd(cards as Card[], { allKeys: true })
  const seen: number[] = []
  const sizes: [number, boolean][] = []
  let cursor: number | null = null
  do {
    const page = await getCardsByDeckPaginated(deck, cursor)
    seen.push(...page.cards.map(({ id }) => id))
    sizes.push([page.cards.length, page.hasMore])
    cursor = page.hasMore ? page.lastId : null
  } while (cursor !== null)
  // The array is reversed in place, so its last element below is the oldest card, and no page
  // follows that one.
  expect(seen).toEqual(ids.reverse())
  expect(sizes).toEqual([
    [100, true],
    [100, true],
    [50, false],
  ])
  expect(await getCardsByDeckPaginated(deck, ids.at(-1))).toEqual({
    cards: [],
    hasMore: false,
    lastId: null,
  })
})

test('the card detail counts ratings in time order', async () => {
  const id = await addCard(1, 'run', '')
  expect((await fetchCardDetail(id))?.stats).toMatchObject({ total: 0, againRate: 0 })
  // The logs are stored out of time order on purpose. By time the ratings are 0, 3, 0, 0, which
  // ends in two failures; in stored order the run at the end would be 1. Three failures in four
  // ratings give the rate 0.75.
  for (const [ease, time] of [
    [0, 4],
    [0, 1],
    [3, 2],
    [0, 3],
  ] as const)
    await addLog(id, ease, time)
  const detail = await fetchCardDetail(id)
  expect(detail?.stats).toEqual({
    again: 3,
    hard: 0,
    good: 1,
    easy: 0,
    total: 4,
    againRate: 0.75,
    lastReviewAt: 4,
    consecutiveAgain: 2,
  })
  expect(detail?.history.map(({ ease }) => ease)).toEqual([0, 3, 0, 0])
  // An id of 0 gives null, while an unknown id gives a detail without a card.
  expect(await fetchCardDetail(0)).toBeNull()
  expect(await fetchCardDetail(999)).toEqual({ card: null, stats: null, history: [] })
})
