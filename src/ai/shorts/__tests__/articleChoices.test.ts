/*
 * Checks how the words and the topic of a daily article are chosen, from plain ranking up to
 * choices that read the database. One small frequency table serves the word tests, so the expected
 * lists can be worked out from its six ranks. The database is an in-memory IndexedDB, emptied
 * before each test, and the tests write their rows straight into its tables.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { db } from '../../../db/schema'
import { analysisOf } from '../../../vocab/bookAnalysis'
import { articleTargetWords } from '../articleTargetWords'
import { articleTopic, dayIndexOfDateKey } from '../articleTopics'
import {
  buildRankedLemmaPool,
  excludeLemmas,
  frequencyWindowOf,
  topByRankScore,
  vocabBandRange,
  wordsInVocabBand,
} from '../articleWords'
import { listSuitableBooks } from '../suitableBooks'

const ranks = { the: 1, run: 200, quick: 2500, ferry: 4200, quay: 9000, abaft: 30_000 }
const table = Object.fromEntries(Object.entries(ranks).map(([word, r]) => [word, { r, d: 'N' }]))
const rankOf = (lemma: string) => ranks[lemma as keyof typeof ranks] ?? Number.POSITIVE_INFINITY

beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))

test('hard cards give their lemmas once each, the hardest first', () => {
  const cards = [
    { cardId: 4, front: '[sound:running.mp3]running', rankScore: 2 },
    { cardId: 2, front: 'runs', rankScore: 9 },
    { cardId: 7, front: 'quickly', rankScore: 5 },
    { cardId: 3, front: 'ferry', rankScore: 5 },
    { cardId: 1, front: 'constructor', rankScore: 5 },
  ]
  const pool = excludeLemmas(buildRankedLemmaPool(cards, rankOf), new Set(['quay']))
  expect(topByRankScore(pool, 2)).toEqual([
    { lemma: 'ferry', cardId: 3, rankScore: 5, from: 'rank' },
    { lemma: 'quick', cardId: 7, rankScore: 5, from: 'rank' },
  ])
  // Running and runs share the lemma run. Card 4 stands first in the list and stays, and the 9 of
  // card 2 does not lift run into the two hardest.
  expect(pool.find(({ lemma }) => lemma === 'run')?.cardId).toBe(4)
})

test('the band around a vocabulary, its most frequent words first', () => {
  const { min, max } = vocabBandRange(3000)
  expect([Math.round(min), Math.round(max)]).toEqual([629, 14307])
  // The and run lie below 629 and abaft lies above 14307; the set excludes ferry, which leaves
  // ranks 2500 and 9000.
  expect(wordsInVocabBand(table, 3000, new Set(['ferry']), 5)).toEqual(['quick', 'quay'])
  // Fractions are cut off, and a size that is zero, negative or absent falls back to 5000.
  expect([4321.7, 0, -5, undefined].map(frequencyWindowOf)).toEqual([4321, 5000, 5000, 5000])
})

test('books that are too hard, thrown away or not analysed are no topic', async () => {
  const profile = { totalTokens: 100, sectionCount: 1, analyzerVersion: 9, sectionWords: [] }
  // The table has no row for running. Counted as run, it gives Easy 80 frequent tokens of 100;
  // without it Easy would have 50, fewer than the 59 of the book that fails.
  const shelf: { title: string; deletedAt?: number; lemmaFreq?: Record<string, number> }[] = [
    { title: 'Easy', lemmaFreq: { the: 50, running: 30, quay: 20 } },
    { title: 'Rare words', lemmaFreq: { the: 59, quay: 41 } },
    { title: 'In the trash', deletedAt: 5, lemmaFreq: { the: 100 } },
    { title: 'Not analysed' },
  ]
  for (const { lemmaFreq, ...book } of shelf) {
    const id = await db.books.add(book as never)
    if (lemmaFreq) await db.bookAnalysis.put(analysisOf(id, { ...profile, lemmaFreq }))
  }
  expect((await listSuitableBooks(table)).map(({ bookTitle }) => bookTitle)).toEqual(['Easy'])
})

test('day keys as day numbers', () => {
  // 30 February must give 0 rather than roll over into March.
  const keys = ['1970-01-02', '2025-01-01', '2024-02-30', '2024-13-01', 'today']
  expect(keys.map(dayIndexOfDateKey)).toEqual([1, 20089, 0, 0, 0])
})

// 11 January stands here twice: on the same day the shelf alone decides between a book and a
// general topic.
test.each([
  ['2025-01-01', 3, 'family', '1月1日 · 家庭生活'],
  ['2025-01-11', 0, 'money', '1月11日 · 金钱与消费'],
  ['2025-01-11', 3, 'book:0', '1月11日 · 与《B0》相关的原创短文'],
  ['2025-01-23', 3, 'book:1', '1月23日 · 与《B1》相关的原创短文'],
])('%s with %i books is about %s', (day, count, key, label) => {
  const books = Array.from({ length: count }, (_, id) => ({ bookId: id, bookTitle: `B${id}` }))
  expect(articleTopic(dayIndexOfDateKey(day), day, books)).toMatchObject({ key, label })
})

test('without hard cards the words come from books, else from the tested vocabulary', async () => {
  const now = new Date(2025, 0, 5, 12).getTime()
  const choose = async () => {
    const { source, words } = await articleTargetWords({ cocaData: table, now })
    return [source, ...words.map(({ lemma }) => lemma)]
  }
  expect(await choose()).toEqual(['none'])
  // The expected words fit a band around the lower bound, 5000, not the estimate. With the factor
  // seen at 3000, about 4.77 either way, 5000 reaches from about 1050 to 23,800; 20,000 would lose
  // quick and let abaft in.
  const value = JSON.stringify({ estimateSize: 20_000, confidence95: [5000, 25_000] })
  await db.settings.put({ key: 'vocab_test_latest', value })
  expect(await choose()).toEqual(['vocabBand', 'quick', 'ferry', 'quay'])
  // Run and abaft are dropped despite their high counts. Quay leads with 7, and of the two words
  // with 3 the more frequent one, quick, comes first.
  const lemmaFreq = { run: 90, abaft: 50, quay: 7, ferry: 3, quick: 3 }
  await db.bookAnalysis.put({ bookId: 1, lemmaFreq } as never)
  expect(await choose()).toEqual(['books', 'quay', 'quick', 'ferry'])
  // The steps build on each other: a lookup takes quay away whatever its capitals, and an article
  // of four days before takes quick.
  await db.wordLookups.put({ word: 'Quay', bookId: 2 } as never)
  await db.articles.put({ dateKey: '2025-01-01', words: ['quick'] } as never)
  expect(await choose()).toEqual(['books', 'ferry'])
})
