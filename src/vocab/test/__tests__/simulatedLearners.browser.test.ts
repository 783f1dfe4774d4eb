/*
 * Lets simulated learners of four vocabulary sizes each take 60 whole tests on the loaded word
 * lists. The runs go through the same startRun and answerItem as the app, and each estimate must
 * lie inside its own range. Only the medians are compared between learners, so a single stray
 * estimate does not matter.
 */
import { expect, test } from 'vitest'
import { createRandom } from '../../../../tests/fixtures/random'
import { wordsBetweenSizes } from '../../rankedWords'
import { quantile } from '../../tiers/sizeEstimate'
import { createTierTestEngine } from '../../tiers/tierTestEngine'
import { answerItem, loadTestKit, startRun } from '../testRun'

const TESTS_PER_LEARNER = 60

test('with the real word lists, the estimates rise with what a learner knows, each inside its range', async () => {
  const { table, index } = await loadTestKit()
  const engine = createTierTestEngine(index, table, { random: createRandom() })
  const medians = [1000, 4000, 8000, 15_000].map((size) => {
    const known = new Set(wordsBetweenSizes(table, 0, size))
    const estimates = Array.from({ length: TESTS_PER_LEARNER }, () => {
      let run = startRun(engine)
      // Answering draws further items, so the length has to be read again on every turn.
      while (run.currentIndex < run.words.length) {
        run = answerItem(engine, run, known.has(run.words[run.currentIndex]!.word) ? 3 : 1)
      }
      const slots = run.words.flatMap(({ isPseudoword }, i) => (isPseudoword ? [i] : []))
      expect([run.words.length, slots]).toEqual([40, [4, 10, 16, 22, 28, 34]])
      const { estimateSize, ci95 } = engine.estimate(run.session)
      expect(Math.round(estimateSize)).toBeGreaterThanOrEqual(ci95[0])
      expect(Math.round(estimateSize)).toBeLessThanOrEqual(ci95[1])
      return estimateSize
    })
    return quantile(
      estimates.sort((a, b) => a - b),
      0.5,
    )
  })
  // The first median has no predecessor and is compared with 0.
  for (const [i, median] of medians.entries()) expect(median).toBeGreaterThan(medians[i - 1] ?? 0)
})
