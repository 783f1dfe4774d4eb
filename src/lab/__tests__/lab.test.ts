/*
 * Tests the robust estimator, the stored history and the variant codes. The estimator runs on a
 * made-up index with a hundred words in each tier, so an expected size can be read as full tiers
 * plus a share of the boundary tier plus a small rate for the tiers above. Answers are written as
 * strings of digits, one string a tier, which itemsOf turns into items.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { tableOf } from '../../../tests/fixtures/frequencyTable'
import { stubLocalStorage } from '../../../tests/fixtures/localStorage'
import { createRandom } from '../../../tests/fixtures/random'
import { LAB_MODEL_VARIANTS, labVariantCode } from '../../utils/vocabModelRegistry'
import { buildTierIndex, TIER_IDS } from '../../vocab/vocabTierEstimator'
import { readLabHistory, saveLabSession } from '../labHistory'
import { estimateRobustBoundary } from '../robustBoundary'

/** A hundred words in each tier, such as "cet4-17". */
const words = TIER_IDS.flatMap((id) => Array.from({ length: 100 }, (_, i) => `${id}-${i}`))
/**
 * The part of a word before the hyphen is its tier id and serves as its exam tag, which is what
 * puts it in that tier.
 */
const index = await buildTierIndex(
  tableOf(Object.fromEntries(words.map((word, i) => [word, 5000 + i]))),
  Object.fromEntries(words.map((word) => [word, word.split('-')[0]!])),
)

/** From the answers of each tier, one digit an answer. */
function itemsOf(tiers: string[]) {
  // The word is rebuilt from tier and position, so it matches one in the index. An empty string
  // leaves its tier unasked.
  return tiers.flatMap((levels, tier) =>
    [...levels].map((level, i) => ({
      word: `${TIER_IDS[tier]}-${i}`,
      isPseudoword: false,
      level: Number(level),
    })),
  )
}

afterEach(() => vi.unstubAllGlobals())

// In the first row 2 hits of 3 are 0.67, below 0.7, so tier 1 is the boundary: 100 for tier 0, 25
// for tier 1 and 3 for each of the six tiers above make 143. With the boundary at tier 0, the
// seven tiers above count 4 each.
test.each([
  ['two vague answers of three make the boundary', ['33', '221'], 1, 100 + 25 + 600 * 0.03],
  ['vague answers throughout pass a tier', ['22', '11'], 1, 100 + 100 / 6 + 600 * 0.03],
  ['seven hits of ten pass a tier', ['3333333111', '1'], 1, 100 + 25 + 600 * 0.03],
  ['words known above the boundary count little', ['1', '33'], 0, 25 + 700 * 0.04],
  ['the last tier is not split', ['33', '', '', '', '', '', '', '333333333'], 7, 700 + 95],
  ['an unasked last tier counts half', ['33'], 7, 700 + 50],
])('%s', (_, tiers, boundaryTier, size) => {
  const { raw, estimateSize } = estimateRobustBoundary(index, itemsOf(tiers))
  expect(raw).toMatchObject({ boundaryTier, beyondSegmentRates: null })
  expect(estimateSize).toBeCloseTo(size)
})

test('pseudowords are counted and leave the size alone', () => {
  const real = itemsOf(['33', '31'])
  // Only the answer 3 is a hit on a pseudoword, so the ratio is 1 of 4.
  const pseudowords = [3, 2, 1, 1].map((level) => ({ word: 'ky-0', isPseudoword: true, level }))
  expect(estimateRobustBoundary(index, [...real, ...pseudowords])).toMatchObject({
    estimateSize: estimateRobustBoundary(index, real).estimateSize,
    pseudowordHits: 1,
    pseudowordRatio: 0.25,
    totalAnswered: 8,
  })
})

test('the interval follows the boundary through the resamples', () => {
  // Tier 0 has one known word of two. Each extreme draw comes up in about a quarter of the
  // resamples, so both quantiles land on the extremes, 44.67 and 134.67.
  const { ci95 } = estimateRobustBoundary(index, itemsOf(['31', '11']), createRandom())
  // From drawing the unknown basic word twice to drawing the known one twice.
  expect(ci95[0]).toBeCloseTo(100 / 6 + 700 * 0.04)
  expect(ci95[1]).toBeCloseTo(100 + 100 / 6 + 600 * 0.03)
})

test('the history starts over when it is damaged and keeps the latest fifty', () => {
  stubLocalStorage([['vocab_lab_history', '{"cut']])
  // Saves 51 sessions, so the one that started at 0 drops out.
  for (let startedAt = 0; startedAt <= 50; startedAt++) {
    saveLabSession({ startedAt, items: [], result: null })
  }
  const history = readLabHistory()
  expect([history.length, history[0]!.startedAt, history.at(-1)!.startedAt]).toEqual([50, 1, 50])
})

test('every variant has a code of its own, and an unknown one has none', () => {
  const codes = LAB_MODEL_VARIANTS.map(({ variantId }) => labVariantCode(variantId))
  expect(new Set(codes).size).toBe(codes.length)
  expect(() => labVariantCode('guess')).toThrow('未注册的实验模型变体: guess')
})
