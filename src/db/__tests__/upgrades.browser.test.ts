/*
 * Writes databases as former versions left them, opens them with the present schema and checks
 * what the upgrade steps made of the rows. Each test goes through upgrade, except the last, which
 * needs the opening to fail. Rows get their ids in the order they are listed, starting at 1, and
 * the expected links, parents and shelf entries refer to those ids. The db object is shared, so it
 * has to be closed before another former database is put in its place.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  FORMER_VERSIONS,
  type FormerRows,
  formerRows,
  writeFormerDatabase,
} from '../../../tests/fixtures/formerDatabase'
import { CardQueue, CardType, db } from '../database'

// An open connection would stand in the way of replacing the stored database, and open() on a db
// that is already open would run no upgrade.
beforeEach(() => db.close())

/**
 * Expects db to be closed. The upgrade steps run inside db.open(), so an error in one of them
 * rejects this call.
 */
async function upgrade(version: number, rows: FormerRows): Promise<void> {
  await writeFormerDatabase(version, rows)
  await db.open()
}

test('a database of any version opens with all its rows', async () => {
  for (const version of FORMER_VERSIONS) {
    // Rows of these two tables are turned into rows of wordLinkItems and wordNoteItems or dropped,
    // so their counts cannot be compared.
    const { wordLinks, wordNotes, ...rows } = formerRows(version)
    await upgrade(version, rows)
    const names = Object.keys(rows)
    const counts = await Promise.all(names.map((name) => db.table(name).count()))
    expect(counts, `version ${version}`).toEqual(names.map((name) => rows[name]!.length))
    db.close()
  }
  // Some twenty databases are written and upgraded, each with all its tables.
}, 240_000)

test('cards of the first version get today’s fields', async () => {
  const card = { deckId: 1, front: 'f', back: 'b', easeFactor: 2.5, nextReviewAt: 0 }
  const due = 1_700_000_000_000
  // Intervals were minutes and become seconds: 10 gives 600, and 1440 gives a stability of one
  // day. A card with an interval is in review, one with repetitions but no interval is learning,
  // one with neither is new. An ease of 2.5 maps to difficulty 5 and 1.3 to 7.4, two points for
  // each point of ease.
  await upgrade(1, {
    decks: [{ name: 'Words', description: '', createdAt: 1 }],
    cards: [
      { ...card, interval: 10, repetitions: 3, nextReviewAt: due, createdAt: 30 },
      { ...card, interval: 0, repetitions: 1, createdAt: 20 },
      { ...card, interval: 0, repetitions: 0, createdAt: 20 },
      { ...card, interval: 1440, repetitions: 2, easeFactor: 1.3, createdAt: 10 },
    ],
  })
  expect(db.verno).toBe(57)
  const common = { front: 'f', guid: '', templateCss: '', lapses: 0, learnStep: 0, difficulty: 5 }
  // Rows come back by id, while randomOrder follows createdAt: 10, 20, 20, 30 become 0 to 3, and
  // the two cards of equal age keep their id order.
  const [review, learning, fresh, hard] = await db.cards.toArray()
  expect(review).toMatchObject({
    ...common,
    type: CardType.Review,
    queue: CardQueue.Review,
    interval: 600,
    lastReviewAt: due,
    nextReviewAt: due,
    stability: 600 / 86400,
    randomOrder: 3,
  })
  const Learn = { type: CardType.Learn, queue: CardQueue.Learn }
  expect(learning).toMatchObject({ ...common, ...Learn, stability: 0, randomOrder: 1 })
  const New = { type: CardType.New, queue: CardQueue.New }
  expect(fresh).toMatchObject({ ...common, ...New, stability: 0, lastReviewAt: 0, randomOrder: 2 })
  expect(hard).toMatchObject({ stability: 1, difficulty: 7.4, randomOrder: 0 })
  expect(await db.decks.count()).toBe(1)
})

test('staged words of version 15 get senses and sentence in their own fields', async () => {
  // The second word has a number as its meaning. It must neither stop the upgrade nor reach the
  // definition.
  await upgrade(15, {
    stagedWords: [
      { word: 'run', bookId: 1, meaning: '跑', contextSentence: 'I run.', createdAt: 1 },
      { word: 'odd', bookId: 1, meaning: 5, createdAt: 2 },
    ],
  })
  expect(await db.stagedWords.toArray()).toMatchObject([
    { pos: '', definition: '跑', exampleSentence: 'I run.', meaning: '跑' },
    { pos: '', definition: '', exampleSentence: '' },
  ])
})

test('a database of version 20 keeps its books, words and progress', async () => {
  const book = { author: '', coverUrl: 'data:c', filename: 'f', size: 3, addedAt: 5 }
  await upgrade(20, {
    books: [
      { ...book, title: 'Emma', data: new Uint8Array([1, 2, 3]).buffer },
      { ...book, title: 'Notes', data: new Blob(['abc']), format: 'txt' },
      { ...book, title: 'Daily', data: new Blob(['abc']), format: 'txt', source: 'article' },
    ],
    epubProgress: [
      { bookId: 1, cfi: 'x', updatedAt: 77 },
      { bookId: 2, cfi: 'x', updatedAt: '77' },
    ],
    stagedWords: [{ word: 'run', bookId: 1, status: 'pending', createdAt: 1 }],
    decks: [
      { name: 'Emma', description: '', createdAt: 1 },
      { name: 'Emma::Day', description: '', createdAt: 1, source: 'manual' },
      { name: 'Emma::Day::Hour', description: '', createdAt: 1, source: 'import' },
      { name: 'Emma::Gone::Deep', description: '', createdAt: 1 },
      { name: 'Loop A', description: '', createdAt: 1, parentId: 6 },
      { name: 'Emma', description: '', createdAt: 1, parentId: 5 },
      { name: 'Single::', description: '', createdAt: 1 },
    ],
  })
  const books = await db.books.toArray()
  expect(books.map(({ format, txtFoldStyle }) => [format, txtFoldStyle])).toEqual([
    ['epub', undefined],
    ['txt', 'auto'],
    ['txt', 'auto'],
  ])
  expect(books[0]?.data).toBeInstanceOf(Blob)
  expect(new Uint8Array(await new Response(books[0]?.data).arrayBuffer())).toEqual(
    new Uint8Array([1, 2, 3]),
  )
  // The article gets no shelf entry. The time of the last opening is taken from the reading
  // progress, but only from a number: 77 is used, the string '77' is not.
  expect(await db.bookShelf.toArray()).toEqual([
    expect.objectContaining({
      id: 1,
      cover: 'data:c',
      format: 'epub',
      deletedAt: 0,
      lastOpenedAt: 77,
    }),
    expect.objectContaining({ id: 2, lastOpenedAt: undefined }),
  ])
  expect(await db.stagedWords.toArray()).toEqual([{ id: 1, word: 'run', bookId: 1, createdAt: 1 }])
  // A deck's parent is the one whose name is its own without the last part. Emma::Day finds deck
  // 1, while Emma::Gone::Deep has no Emma::Gone and stays without a parent. Decks below one named
  // like a book count as the book's, which replaces 'manual' but not 'import'. Decks 5 and 6 are
  // each other's parent; the upgrade must come to an end on such a loop, and leaves it as it is.
  expect((await db.decks.toArray()).map(({ parentId, source }) => [parentId, source])).toEqual([
    [undefined, 'book'],
    [1, 'book'],
    [2, 'import'],
    [undefined, undefined],
    [6, undefined],
    [5, undefined],
    [undefined, undefined],
  ])
})

const formerLinks: FormerRows = {
  wordNotes: [{ word: 'run', content: 'fast', updatedAt: 9 }],
  wordLinks: [
    { word: 'run', linkedWord: 'dash', type: 'synonym', createdAt: 3 },
    { word: 'dash', linkedWord: 'run', type: 'synonym', createdAt: 4 },
    { word: 'walk', linkedWord: 'run', type: 'antonym', createdAt: 5 },
    { word: 'sit', linkedWord: 'stand', type: 'antonym', createdAt: 6 },
  ],
}

test('links and notes of a word go to each staged word of it', async () => {
  // Both words of a former link receive it if they are staged. The run and dash rows state the
  // same synonym twice, so one is kept, with the earlier time 3. A target is the newest staged
  // word of that text: dash means id 3, created at 2, not id 4, created at 1. Nobody staged walk,
  // so that link has no toId, and sit and stand leave nothing.
  await upgrade(35, {
    ...formerLinks,
    stagedWords: [
      { word: 'run', bookId: 1, createdAt: 1 },
      { word: 'run', bookId: 2, createdAt: 2 },
      { word: 'dash', bookId: 2, createdAt: 2 },
      { word: 'dash', bookId: 3, createdAt: 1 },
    ],
  })
  const links = await db.wordLinkItems.toArray()
  expect(
    links.map((link) => [link.stagedWordId, link.linkedWord, link.type, link.toId, link.createdAt]),
  ).toEqual([
    [1, 'dash', 'synonym', 3, 3],
    [1, 'walk', 'antonym', undefined, 5],
    [2, 'dash', 'synonym', 3, 3],
    [2, 'walk', 'antonym', undefined, 5],
    [3, 'run', 'synonym', 2, 3],
    [4, 'run', 'synonym', 2, 3],
  ])
  expect(await db.wordNoteItems.toArray()).toEqual([
    { stagedWordId: 1, content: 'fast', updatedAt: 9 },
    { stagedWordId: 2, content: 'fast', updatedAt: 9 },
  ])
})

test('without staged words the former links and notes are not taken over', async () => {
  await upgrade(35, formerLinks)
  expect(await db.wordLinkItems.count()).toBe(0)
  expect(await db.wordNoteItems.count()).toBe(0)
})

test('a database of version 36 gets link targets and notes without inline tags', async () => {
  // Pairs of a note before and after the upgrade. A tag goes together with the white space on one
  // side of it, the ideographic space included; a # that no text follows is not a tag.
  const notes = [
    ['a #tag b', 'a b'],
    ['#tag start', 'start'],
    ['word#end', 'word'],
    ['see #(two words) here', 'see here'],
    ['全角\u3000#标签\u3000完', '全角\u3000完'],
    ['#a #b', ''],
    ['C# and # alone', 'C# and # alone'],
    [undefined, ''],
  ]
  // The former tables are filled as well, to show that they are not taken over a second time: just
  // the three links below may remain. A link without toId gets staged word 1, while 8 and null
  // stay as they were.
  await upgrade(36, {
    ...formerLinks,
    stagedWords: [{ word: 'dash', bookId: 1, createdAt: 1 }],
    wordLinkItems: [
      { stagedWordId: 7, linkedWord: 'dash', type: 'synonym', createdAt: 1 },
      { stagedWordId: 7, linkedWord: 'dash', type: 'family', createdAt: 1, toId: 8 },
      { stagedWordId: 7, linkedWord: 'Dash', type: 'synonym', createdAt: 1, toId: null },
    ],
    wordNoteItems: notes.map(([content], index) => ({ stagedWordId: index, content })),
  })
  expect((await db.wordLinkItems.toArray()).map(({ toId }) => toId)).toEqual([1, 8, null])
  expect((await db.wordNoteItems.toArray()).map(({ content }) => content)).toEqual(
    notes.map(([, content]) => content),
  )
})

test('a database of version 40 opens, also with tables left from before', async () => {
  await upgrade(40, {
    ...formerLinks,
    wordNoteItems: [{ stagedWordId: 1, content: 'now #kept' }],
    settings: [{ key: 'daily_card_cap', value: '20' }],
  })
  // Tags are stripped on the way from version 36, not from 40, so this one has to survive.
  expect((await db.wordNoteItems.get(1))?.content).toBe('now #kept')
  expect(await db.settings.count()).toBe(1)
  // Asks the native database, because db.tables lists just what the schema declares and would not
  // reveal a leftover store. Native names come sorted, hence the sort.
  expect([...db.backendDB().objectStoreNames]).toEqual(db.tables.map(({ name }) => name).sort())
})

test('a database of version 56 only gets the table of reading plans', async () => {
  const card = { deckId: 1, front: 'f', type: 0, randomOrder: 9, createdAt: 1 }
  await upgrade(56, { cards: [card], media: [{ filename: 'a', data: new Blob(['x']) }] })
  expect(await db.cards.toArray()).toEqual([{ ...card, id: 1 }])
  expect(await db.media.count()).toBe(1)
  expect(await db.bookReadingPlan.count()).toBe(0)
})

test('a failing upgrade leaves the database to the release that wrote it', async () => {
  // A deck name that is a number makes an upgrade step throw. The steps share the version change
  // transaction, so its abort also takes back the new version number.
  await writeFormerDatabase(45, { decks: [{ name: 5, createdAt: 1 }] })
  await expect(db.open()).rejects.toThrow()
  const [stored] = (await indexedDB.databases()).filter(({ name }) => name === 'MemoryCardDB')
  // Dexie multiplies its version numbers by ten for IndexedDB, so 45 is stored as 450.
  expect(stored?.version).toBe(450)
})
