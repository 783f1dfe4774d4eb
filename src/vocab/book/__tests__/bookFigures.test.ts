/*
 * Follows a book's words from raw text to the figures shown to a reader: counting lemmas,
 * measuring one user's coverage, and rating difficulty for fixed vocabulary sizes. One small rank
 * table serves the tests, so the expected numbers can be worked out by hand.
 */
import { expect, test, vi } from 'vitest'
import { tableOf } from '../../../../tests/fixtures/frequencyTable'
import { computeBookDifficulty, difficultyLevel } from '../bookDifficulty'
import { fullBookAnalysis } from '../fullBookAnalysis'
import { countLemmas } from '../lemmaProfile'

const table = tableOf({ run: 10, holmes: 20, constructor: 3500, harpoon: 20_000 })

test('names and unknown words count as words of the book, but under no lemma', async () => {
  // The long text has over 80,000 characters, more than one piece of the counter, so a word cut or
  // lost at the seam would change the totals. "Holmes" has a rank in the table and is left out
  // only for being a name.
  const texts = ["Holmes ran. Run, Holmes's constructor!", '', `${'run '.repeat(20_000)}xyzzy`]
  const lemmatizeTokens = async (tokens: string[]) => tokens.map((token) => token.toLowerCase())
  expect(await countLemmas(texts, { table, lemmatizeTokens })).toEqual({
    totalTokens: 20_006,
    lemmaFreq: { run: 20_002, constructor: 1 },
  })
})

test('an apostrophe of print joins a word as a straight one does: won’t is no form of win', async () => {
  const lemmatizeTokens = vi.fn(async (tokens: string[]) => tokens.map(() => null))
  const { totalTokens } = await countLemmas(['‘I won’t run,’ he said.'], { table, lemmatizeTokens })
  expect(totalTokens).toBe(5)
  // One request, sorted without regard to case, with the curly apostrophe still inside its word.
  expect(lemmatizeTokens).toHaveBeenCalledWith(['he', 'I', 'run', 'said', 'won’t'])
})

test('coverage counts only the words of the table', () => {
  // Known are 1900 of the 2000 words with a rank, hence 95 %; the 500 of "xyzzy" stay out. The
  // other 100 over 5 pages make 20 a page. "harpoon" alone is advanced: 30 of 2000 tokens, but one
  // of 4 lemmas, since that count includes "xyzzy".
  const lemmaFreq = { run: 1900, constructor: 70, harpoon: 30, xyzzy: 500 }
  const book = { lemmaFreq, totalTokens: 2500, uniqueLemmaCount: 4, sectionCount: 5 }
  const stored = { ...book, bookId: 1, analyzedAt: 0, analyzerVersion: 9 }
  const analysis = fullBookAnalysis(stored, new Set(['run']), table, 5)
  expect(analysis).toMatchObject({
    coverage: 95,
    n1Label: 'N+1 舒适',
    newWordsPerPage: 20,
    vocabDifficulty: { medianRank: 10, advancedTokenPct: 1.5, advancedLemmaPct: 25 },
  })
  expect(analysis.insightSegments.map(({ text }) => text).join('')).toBe(
    '本书共 2,500 词，你已掌握 1 个，读完本书可以收获 2 个新词汇，每页约遇 20 个生词。阅读体验舒适，生词在可习得范围。',
  )
})

test('difficulty is the mean rate of new words for five readers', () => {
  // Readers with 2000 and 3000 words miss 10 of 100, the larger three miss 4, so the mean is 32 /
  // 5 = 6.4. That lies 1.4 into the band from 5 to 6.5, which gives 5.9. "constructor" at rank
  // 3500 lifts the known share from 90 to 96 %, past the required 95.
  expect(
    computeBookDifficulty({ run: 90, constructor: 6, harpoon: 3, xyzzy: 1 }, table),
  ).toMatchObject({
    unknownRates: [10, 10, 4, 4, 4],
    difficulty: 6.4,
    level: 5.9,
    requiredVocab: 3500,
    examBand: { label: '四级' },
  })
  expect(computeBookDifficulty({}, table)).toMatchObject({ level: 0, bandLabel: '无数据' })
})

// A band includes its upper limit: 2 is still band 1, though its level already reads 2. The last
// band has no limit and counts as 10 wide, so 20 lies halfway from 15.
test.each([
  [0, 1, 1],
  [2, 2, 1],
  [2.01, 2, 2],
  [7.25, 6.5, 6],
  [20, 10.5, 10],
  [100, 10.9, 10],
])('a difficulty of %d is level %d in band %d', (difficulty, level, band) => {
  expect(difficultyLevel(difficulty)).toMatchObject({ level, band: { level: band } })
})
