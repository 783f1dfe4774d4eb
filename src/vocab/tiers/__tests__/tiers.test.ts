/*
 * Checks the tier code from index to estimate on a made-up table, where the rank of a word tells
 * its tier and so the expected sizes can be worked out by hand. Sampling, estimates and intervals
 * share one index, which is built once and only read. The index rules and the pseudowords use tiny
 * tables of their own.
 */
import { expect, test } from 'vitest'
import { madeUpTable, tableOf, wordOfRank } from '../../../../tests/fixtures/frequencyTable'
import { createRandom } from '../../../../tests/fixtures/random'
import { drawBeta } from '../../random'
import { generatePseudowords } from '../pseudowords'
import { estimateTierSize, tierSizeInterval } from '../scoreEstimator'
import { buildTierIndex, EXAM_TAG_TIERS } from '../tierIndex'
import { createTierSession, nextTierWord, recordTierAnswer } from '../tierSampler'
import { estimateTierSizeV2, tierSizeIntervalV2 } from '../vocabTierEstimatorV2'

/** Tiers 0 to 6 have 1000 words each; the last has segments of 12,999, 10,000 and 1001. */
const table = madeUpTable(31_000)
const tags = Object.keys(table)
  .slice(0, 7000)
  .map((word, i) => [word, EXAM_TAG_TIERS[Math.floor(i / 1000)]])
const index = await buildTierIndex(table, Object.fromEntries(tags))

const answersOf = (levelByRank: Record<number, number>) =>
  new Map(Object.entries(levelByRank).map(([rank, level]) => [wordOfRank(Number(rank)), level]))

test('a word belongs to its lowest exam, and without one its rank decides', async () => {
  // "constructor" must not be found as an inherited property of the tags, "odd" has a tag that
  // names no tier and sits exactly on the rank cut, and "broken" with rank 0 is left out of the
  // counts.
  const ranks = { rare: 30_000, mid: 20_000, constructor: 3001, odd: 3000, both: 9, broken: 0 }
  const built = await buildTierIndex(tableOf(ranks), {
    both: 'gre  cet4',
    odd: 'sat',
    absent: 'gre',
  })
  expect(built.counts).toEqual([1, 1, 0, 0, 0, 0, 0, 3])
  expect(built.beyondSegments).toEqual([['constructor'], ['mid'], ['rare']])
  expect(['both', 'mid', 'rare'].map((word) => built.byWord.get(word)?.pos)).toEqual([0, 0.5, 1])
})

// Knowing no tier puts the boundary at 0: the quotas give 0, 0, 0, 1, 1, the place of tier -1
// stays free, and the boundary tier fills it. With all 8 known the boundary is 7, and the two
// places of tier 8 go back to it.
test.each([
  ['static', 0, [0, 0, 0, 1, 1, 0]],
  ['static', 3, [3, 3, 3, 4, 4, 2]],
  ['static', 8, [7, 7, 7, 6, 7, 7]],
  ['dynamic', 3, [2, 2, 3, 3, 4, 4]],
] as const)('%s rounds for someone who knows %d tiers', (mode, knownTiers, round) => {
  const session = createTierSession(index, { mode, random: createRandom() })
  for (let item = nextTierWord(session, index); item; item = nextTierWord(session, index)) {
    recordTierAnswer(session, item.word, item.tier < knownTiers ? 3 : 1)
  }
  const firstPhase = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((tier) => [tier, tier])
  expect(session.realWords.map(({ tier }) => tier)).toEqual(
    [firstPhase, round, round, round].flat(),
  )
  // 16 words of the first phase and three rounds of 6.
  expect(session.answers.size).toBe(34)
})

// In the second case the scores 1, 0.25 and 0 give (1.25 + 0.5) / 4 = 0.4375 of tier 0. In the
// third, the smoothed 0.75 above the boundary is capped at 0.04. In the last, rank 99999 is not in
// the table and is dropped, so the rarest segment keeps its floor: 1001 * 0.01.
test.each([
  ['vague words hold a tier', { 1: 2, 2: 2, 3: 2, 4: 1, 1001: 1 }, 1, 1000 + 250 + 29_000 * 0.03],
  ['but count a quarter inside it', { 1: 3, 2: 2, 3: 1 }, 0, 437.5 + 30_000 * 0.03],
  ['a lucky word above adds little', { 2001: 1, 5001: 3 }, 2, 2250 + 28_000 * 0.04],
  ['beyond all exams', { 8000: 3, 20000: 1, 99999: 1 }, 7, 7000 + 12_999 * 0.75 + 2500 + 10.01],
])("the test's estimate: %s", (_, levels, boundaryTier, size) => {
  const estimate = estimateTierSizeV2(index, answersOf(levels))
  expect(estimate.boundaryTier).toBe(boundaryTier)
  expect(estimate.estimateSize).toBeCloseTo(size)
})

// Ranks 301 and 601 have the places 300/999 and 600/999, with 0.45 halfway. In the overlap the
// known word is the rarer one, so the smoothed rate (1 + 0.5) / 3 counts instead.
test.each([
  ['known and unknown words lie apart', { 101: 3, 301: 2, 601: 1 }, 0.45],
  ['they overlap', { 501: 3, 401: 1 }, 0.5],
])('the progress by mean scores when %s', (_, levels, progress) => {
  expect(estimateTierSize(index, answersOf(levels)).boundaryProgress).toBeCloseTo(progress)
})

test.each([
  [tierSizeInterval, estimateTierSize],
  [tierSizeIntervalV2, estimateTierSizeV2],
])('%o surrounds the estimate, and is empty without answers', (interval, estimate) => {
  const answers = answersOf({ 1: 3, 2: 3, 1001: 3, 1002: 1, 1003: 3, 1004: 1, 2001: 1, 2002: 1 })
  const [low, high] = interval(index, answers, { random: createRandom() })
  const { estimateSize } = estimate(index, answers)
  expect([low < estimateSize, estimateSize < high]).toEqual([true, true])
  expect(interval(index, new Map())).toEqual([0, 0])
})

test('Beta draws have the mean of their distribution', () => {
  const random = createRandom()
  const draws = Array.from({ length: 5000 }, () => drawBeta(0.5, 2.5, random))
  // The mean is 0.5 / (0.5 + 2.5). A precision of 1.7 digits allows a deviation of about 0.01,
  // roughly four standard errors for 5000 draws.
  expect(draws.reduce((a, b) => a + b) / draws.length).toBeCloseTo(1 / 6, 1.7)
})

test('a pseudoword is no real word, however that is spelt', () => {
  // The letters allow exactly "bake", "baker", "lake" and "laker".
  const words = tableOf({ baker: 1, 'la-ke': 2 })
  // Asking for 9 words when at most four exist also shows that the search gives up.
  const invent = (extra?: string[]) => generatePseudowords(words, 9, extra, createRandom()).sort()
  // Without extra words the table counts as spelt, so "la-ke" does not rule out "lake".
  expect(invent()).toEqual(['bake', 'lake', 'laker'])
  expect(invent(['Bake'])).toEqual(['laker'])
  expect(invent(['bake', 'laker'])).toEqual([])
})
