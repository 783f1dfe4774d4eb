/*
 * Pins down how daily articles choose their material: lemmas from hard cards, words near a
 * vocabulary size, books that are easy enough, and day numbers. The word tests pass a six-word
 * frequency list straight to the functions. The book test goes through the database, which
 * fake-indexeddb provides in memory, so its import stands before the schema's.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { db } from '../../db/schema'
import { analysisOf } from '../../vocab/bookAnalysis'
import { dayIndexOfDateKey, listSuitableBooks } from '../articleTopics'
import {
  buildRankedLemmaPool,
  excludeLemmas,
  frequencyWindowOf,
  topByRankScore,
  vocabBandOf,
  wordsInVocabBand,
} from '../articleWords'

const ranks = { the: 1, run: 200, quick: 2500, ferry: 4200, quay: 9000, abaft: 30_000 }
const table = Object.fromEntries(Object.entries(ranks).map(([word, r]) => [word, { r, d: 'N' }]))
const rankOf = (lemma: string) => ranks[lemma as keyof typeof ranks] ?? Number.POSITIVE_INFINITY

// The tests share one database, so rows left by one would otherwise count in the next.
beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))

test('hard cards give their lemmas once each, the hardest first', () => {
  // Cards 4 and 2 both reduce to "run"; the earlier card is kept with its score of 2, although the
  // later one has 9. That is why "run" is not among the top two.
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
  expect(pool.find(({ lemma }) => lemma === 'run')?.cardId).toBe(4)
})

test('the band around a vocabulary, its most frequent words first', () => {
  const { min, max } = vocabBandOf(3000)
  expect([Math.round(min), Math.round(max)]).toEqual([629, 14307])
  // "the" and "run" fall below the band and "abaft" above it. With "ferry" excluded, two words
  // remain, so a limit of 5 need not be filled.
  expect(wordsInVocabBand(table, 3000, new Set(['ferry']), 5)).toEqual(['quick', 'quay'])
  // Fractions are cut off; zero, negative and absent values fall back to 5000.
  expect([4321.7, 0, -5, undefined].map(frequencyWindowOf)).toEqual([4321, 5000, 5000, 5000])
})

test('books that are too hard, thrown away or not analysed are no topic', async () => {
  const profile = { totalTokens: 100, sectionCount: 1, analyzerVersion: 9, sectionWords: [] }
  // "quay" makes up 41 of 100 tokens in the second book, just over the 40 percent allowed for
  // advanced words, but only 20 in the first. The trashed book would be easy enough by its words,
  // so only `deletedAt` keeps it out.
  const shelf: { title: string; deletedAt?: number; lemmaFreq?: Record<string, number> }[] = [
    { title: 'Easy', lemmaFreq: { the: 50, running: 30, quay: 20 } },
    { title: 'Rare words', lemmaFreq: { the: 59, quay: 41 } },
    { title: 'In the trash', deletedAt: 5, lemmaFreq: { the: 100 } },
    { title: 'Not analysed' },
  ]
  for (const { lemmaFreq, ...book } of shelf) {
    // The book goes in first, because its new id is the key under which the analysis is looked up.
    const id = await db.books.add(book as never)
    if (lemmaFreq) await db.bookAnalysis.put(analysisOf(id, { ...profile, lemmaFreq }))
  }
  expect((await listSuitableBooks(table)).map(({ bookTitle }) => bookTitle)).toEqual(['Easy'])
})

test('day keys as day numbers', () => {
  // The third key fits the digit pattern but names no real day, so the pattern alone is not enough
  // to accept it.
  const keys = ['1970-01-02', '2025-01-01', '2024-02-30', '2024-13-01', 'today']
  expect(keys.map(dayIndexOfDateKey)).toEqual([1, 20089, 0, 0, 0])
})
