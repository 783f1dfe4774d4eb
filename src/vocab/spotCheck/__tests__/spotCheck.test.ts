/*
 * Checks the mix of words the sampler draws, the way answers reach the database and the history,
 * and the compacted answer row. IndexedDB is an in-memory fake, and a made-up frequency table is
 * served through a stubbed `fetch`.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { madeUpTable } from '../../../../tests/fixtures/frequencyTable'
import { db, getSpotCheckHistory } from '../../../db/database'
import type { WordStatus } from '../../known/wordStatus'
import { compactAnswerHistory } from '../answerHistory'
import { startSpotCheckRound } from '../spotCheckRound'
import { sampleSpotCheckWords } from '../spotCheckSampler'

const table = madeUpTable(200)
vi.stubGlobal('fetch', async () => Response.json(table))

// Each letter is the initial of a drawn word's status. For 10 words the baseline quota is
// round(7.5) = 8: with only 4 baseline words evidence fills the other 6, and with a single
// evidence word the spare baseline follows it.
test.each([
  [4, 20, 10, 'ddddnnnnnn'],
  [20, 1, 10, 'ddddddddnd'],
  [3, 2, Number.POSITIVE_INFINITY, 'dddnn'],
])('from %d baseline words and %d with evidence, a round of %d', (plain, proven, count, order) => {
  // None of these three may be drawn: word 0 is excluded by its lemma, and the other two statuses
  // belong to neither pool.
  const statuses: WordStatus[] = ['default', 'again', 'spotCheckConfirmed']
  statuses.push(...Array(proven).fill('newMastered'), ...Array(plain).fill('default'))
  const wordStatuses = new Map(statuses.map((status, i) => [String(i), status]))
  const samples = sampleSpotCheckWords({ wordStatuses, count, excludeLemmas: new Set(['0']) })
  expect(samples.map(({ prevStatus }) => prevStatus[0]).join('')).toBe(order)
})

test('a round is not settled until all its answers are stored, each of them once', async () => {
  // Ranks up to 100 count as too basic, so just five of the 105 words are left although ten are
  // requested.
  const round = await startSpotCheckRound(105, 10)
  expect(round.samples.map(({ lemma }) => table[lemma]!.r).sort()).toEqual([
    101, 102, 103, 104, 105,
  ])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Rejects the background writes and the one made by `settle`, until it is restored.
  const write = vi.spyOn(db.vocabSpotChecks, 'bulkAdd').mockRejectedValue(new Error('full'))
  round.record(round.samples[0]!, false)
  round.record(round.samples[1]!, true)
  await expect(round.settle()).rejects.toThrow('结算失败，请重试')
  expect(await getSpotCheckHistory()).toEqual([])

  write.mockRestore()
  // The first call stores both kept answers; the second finds none left to write. One unknown word
  // lowers 105 to 104.
  expect([await round.settle(), await round.settle()]).toEqual([104, 104])
  expect(await db.vocabSpotChecks.count()).toBe(2)
  expect(await getSpotCheckHistory()).toMatchObject([{ count: 2, passRate: 0.5, impact: -1 }])
})

test('older answers share a cell, which a tie does not count as known', () => {
  // The 30 older answers form pairs. Answer 2 shares cell 1 with answer 3, a tie, and answer 44 is
  // the last cell, 29.
  const answers = Array.from({ length: 45 }, (_, i) => i !== 2 && i !== 44)
  const cells = compactAnswerHistory(answers)
  expect([cells.length, cells.indexOf(false), cells.lastIndexOf(false)]).toEqual([30, 1, 29])
})
