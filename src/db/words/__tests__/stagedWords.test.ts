/*
 * Checks how staged words are saved, how their history is read, which words the reader marks and
 * what the notebook finds, all on an in-memory IndexedDB. The tests set the clock, since the time
 * of saving decides both the order of results and the date filters. `saveAt` moves it for each
 * word and then returns it to `now`, from which "today" and "7d" are counted.
 */
import 'fake-indexeddb/auto'
import { liveQuery } from 'dexie'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import {
  addStagedWord,
  type Book,
  DEFAULT_FILTERS,
  db,
  getAllUncardedStagedWords,
  getStagedWordBooks,
  getStagedWordDays,
  getStagedWordHistory,
  getStagedWordsFilteredPage,
  getStagedWordsWithCounts,
  recordWordLookup,
  type StagedWordFilter,
  setHighlightInReaderForWord,
  stagedDefinitions,
  stagedWordScorer,
} from '../../database'

/**
 * Without an offset this is read as local time, so the day filters give the same results in any
 * time zone.
 */
const now = Date.parse('2024-05-10T09:00')

beforeEach(async () => {
  // Real timers keep running, because the database and the waiting tests depend on them; only the
  // date is fixed.
  vi.useFakeTimers({ now, toFake: ['Date'] })
  await Promise.all(db.tables.map((table) => table.clear()))
})
afterEach(() => {
  vi.useRealTimers()
})

/** Saves words at local times, each with the fields in which it differs. */
async function saveAt(words: [time: string, fields: Parameters<typeof makeStagedWord>[0]][]) {
  // One after another, as all saves share the one clock and each must finish before it moves.
  for (const [time, fields] of words) {
    vi.setSystemTime(Date.parse(time))
    await addStagedWord(makeStagedWord(fields))
  }
  vi.setSystemTime(now)
}

// The second sentence differs in capitals and spacing only, so it counts as the same. The first
// record stays as it was, with "v." and not "n.".
test('a sentence holds a word once, even when two saves start together', async () => {
  const ids = await Promise.all([
    addStagedWord(makeStagedWord()),
    addStagedWord(makeStagedWord({ exampleSentence: ' they  RUN home.', pos: 'n.' })),
  ])
  expect(ids[0]).toBe(ids[1])
  expect(await db.stagedWords.toArray()).toMatchObject([{ pos: 'v.', createdAt: now }])
})

// Without a `cfi` the place is told by book and sentence: "a" is left out, while "other book"
// stays. With a `cfi` that alone decides, so "elsewhere" brings "a" back. "walk" is missing
// because it is not among the forms asked for.
test('the history of a word leaves out the place that the reader looks at', async () => {
  await saveAt([
    ['2024-05-01', { cfi: 'a' }],
    ['2024-05-02', { exampleSentence: 'Run!', cfi: 'b' }],
    ['2024-05-03', { bookId: 2, cfi: 'other book' }],
    ['2024-05-04', { word: 'ran', bookId: 2, cfi: 'saved as a form' }],
    ['2024-05-05', { word: 'walk', cfi: 'another word' }],
  ])
  const cfis = async (...rest: ['all' | 'book', string?]) => {
    const saved = await getStagedWordHistory(['run', 'ran'], 1, 'they run home.', ...rest)
    return saved.map(({ cfi }) => cfi)
  }
  expect(await cfis('all')).toEqual(['saved as a form', 'other book', 'b'])
  expect(await cfis('book', 'a')).toEqual(['b'])
  expect(await cfis('book', 'elsewhere')).toEqual(['b', 'a'])
})

// The entry for the sentence alone bears the sentence's first word, yet must not block that word
// from being saved. Three saves leave two records, as the repeated sentence adds none, and the
// reader marks just the real word.
test('a sentence saved by itself leaves room for its first word', async () => {
  const alone = makeStagedWord({ word: 'they', definition: '', highlightInReader: false })
  for (const saved of [alone, makeStagedWord({ word: 'they' }), alone]) await addStagedWord(saved)
  expect(await db.stagedWords.count()).toBe(2)
  expect(await getStagedWordsWithCounts(1)).toMatchObject([{ word: 'they' }])
})

test('a sentence that former versions saved as its own definition has none and marks no word', async () => {
  const exampleSentence = 'She went\nhome.'
  await addStagedWord(makeStagedWord({ word: 'she', exampleSentence, definition: exampleSentence }))
  expect(await getStagedWordsWithCounts(1)).toEqual([])
  expect(stagedDefinitions((await db.stagedWords.toArray())[0]!)).toEqual([])
  // An explicit choice to highlight outweighs the rule that such an entry marks nothing.
  await setHighlightInReaderForWord(1, 'she', true)
  expect(await getStagedWordsWithCounts(1)).toMatchObject([{ word: 'she' }])
})

// "Ran" and "ran" merge into one form with both places, and the two lookups add up to 2.
// "constructor" must count 0 and not pick up what plain objects inherit under that name.
test('the reader marks each form once, with its places and lookups', async () => {
  await saveAt([
    ['2024-05-01', { inflection: 'Ran', cfi: 'a' }],
    ['2024-05-02', { inflection: 'ran', cfi: 'b', exampleSentence: 'He ran.' }],
    ['2024-05-03', { word: 'constructor', cfi: 'c' }],
    ['2024-05-03', { word: 'hidden' }],
  ])
  await db.books.add({ id: 1 } as Book)
  await recordWordLookup(' Ran', 1)
  await recordWordLookup('ran', 1)
  expect(await setHighlightInReaderForWord(1, 'hidden', false)).toBe(1)
  expect(await getStagedWordsWithCounts(1)).toEqual([
    { word: 'ran', count: 2, cfis: ['a', 'b'] },
    { word: 'constructor', count: 0, cfis: ['c'] },
  ])
})

test('the notebook finds words by filter and by text', async () => {
  await saveAt([
    ['2024-04-01T12:00', { word: 'apple', definition: '苹果', exampleSentence: 'Go home.' }],
    ['2024-05-03T08:59', { word: 'running', inflection: 'runs', cardId: 7 }],
    ['2024-05-03T09:00', { word: 'give up', bookId: 2, bookTitle: 'Ulysses' }],
    ['2024-05-10T00:00', { word: 'run' }],
    ['2024-05-10T00:00', { word: 'rung', cardId: 8 }],
  ])
  // Gives the total of all matches, then the words of the page, so a limit of 2 can still report
  // 5.
  const find = async (filter: Partial<StagedWordFilter>, limit = 9) => {
    const asked = { ...DEFAULT_FILTERS, ...filter }
    const { rows, total, snapshot } = await getStagedWordsFilteredPage(asked, 0, limit)
    expect(snapshot).toBe(asked)
    return [total, ...rows.map(({ word }) => word)]
  }
  // "run" and "rung" share one time; the one saved later comes first.
  expect(await find({}, 2)).toEqual([5, 'rung', 'run'])
  expect(await find({ dateRange: 'today' })).toEqual([2, 'rung', 'run'])
  // Seven days back from 09:00 on 10 May is 09:00 on 3 May: "give up" was saved at that very
  // minute and counts, "running" a minute earlier does not.
  expect(await find({ dateRange: '7d' })).toEqual([3, 'rung', 'run', 'give up'])
  // An exact date outranks the range, which would have given the words of 10 May.
  expect(await find({ exactDate: '2024-05-03', dateRange: 'today' })).toEqual([
    2,
    'give up',
    'running',
  ])
  expect(await find({ bookId: 1, cardStatus: 'cardified' })).toEqual([2, 'rung', 'running'])
  expect(await find({ cardStatus: 'uncarded' })).toEqual([3, 'run', 'give up', 'apple'])
  const running = await db.stagedWords.where({ word: 'running' }).primaryKeys()
  // Ids in focus outrank the other filters: "running" belongs to book 1 and is found although book
  // 2 is asked for.
  expect(await find({ focusIds: running, bookId: 2 })).toEqual([1, 'running'])
  // With a query the best match leads, so the exact "run" comes before the newer "rung".
  expect(await find({ query: ' Run ' }, 2)).toEqual([3, 'run', 'rung'])
  expect(await find({ query: 'give  up' })).toEqual([1, 'give up'])
  // No word contains "home", so these hits come from the sentences, and equal ones are listed
  // newest first.
  expect(await find({ query: 'home' })).toEqual([5, 'rung', 'run', 'give up', 'running', 'apple'])
  expect(await find({ query: '苹' })).toEqual([1, 'apple'])

  expect((await getAllUncardedStagedWords()).map(({ word }) => word)).toEqual([
    'run',
    'give up',
    'apple',
  ])
  expect(await getStagedWordDays()).toEqual(['2024-05-10', '2024-05-03', '2024-04-01'])
  expect(await getStagedWordBooks()).toEqual([
    { bookId: 1, bookTitle: 'Emma', count: 4 },
    { bookId: 2, bookTitle: 'Ulysses', count: 1 },
  ])
})

test('a search ends with the error that live queries ignore once it is aborted', async () => {
  await addStagedWord(makeStagedWord())
  const outdated = new AbortController()
  const asked = { ...DEFAULT_FILTERS, query: 'run' }
  const search = getStagedWordsFilteredPage(asked, 0, 9, outdated.signal)
  // The abort follows at once, while the search is still under way.
  outdated.abort()
  await expect(search).rejects.toMatchObject({ name: 'AbortError' })
})

test('a screen that shows the notebook follows every change', async () => {
  const seen: unknown[] = []
  const asked = { ...DEFAULT_FILTERS, dateRange: 'today', cardStatus: 'uncarded' } as const
  const screen = liveQuery(() => getStagedWordsFilteredPage(asked, 0, 9)).subscribe((page) => {
    seen.push(page.rows.map(({ word }) => word).join())
  })
  // The empty page must arrive before the first save, or the two could melt into one result.
  await waitFor(() => expect(seen).toEqual(['']))
  const id = await addStagedWord(makeStagedWord())
  await waitFor(() => expect(seen.at(-1)).toBe('run'))
  await db.stagedWords.update(id, { word: 'ran' })
  await waitFor(() => expect(seen.at(-1)).toBe('ran'))
  // A card takes the word out of the "uncarded" filter, so the page empties though the record
  // remains.
  await db.stagedWords.update(id, { cardId: 4 })
  await waitFor(() => expect(seen.at(-1)).toBe(''))
  screen.unsubscribe()
})

// Each row is query, word, inflection and score; null means no hit. A hit may score 0, as when
// "the" is found inside "breathe", and a curly apostrophe matches a straight one.
test.each([
  ['runs', 'run', 'running', 250],
  ['run', 'running', undefined, 600],
  ['run', 'run', undefined, 1000],
  ['rnu', 'run', undefined, 250],
  ['ru', 'rum', undefined, 600],
  ['ra', 'rum', undefined, null],
  ['don’t panic', "don't panic", undefined, 0],
  ['the', 'breathe', undefined, 0],
  ['in spite of', 'in spite of', undefined, 1000],
])('the query %s scores %s (%s) with %s', (query, word, inflection, score) => {
  const found = stagedWordScorer(query)({ word, inflection })
  // `hit` is what tells a match that scores 0 from no match.
  expect(found).toEqual({ hit: score !== null, score: score ?? 0 })
})
