/*
 * Checks what spot checks leave behind and the log of vocabulary changes, by writing records and
 * reading them back from an in-memory IndexedDB. Order matters throughout: answers, rounds and
 * changes are ranked by time or by when they were added.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import {
  addChangeBatches,
  addSpotCheckEvidence,
  aggregateByDay,
  appendSpotCheckHistory,
  db,
  getChangeBatchCount,
  getChangeBatches,
  getChangeBatchesInRange,
  getRecentCheckedLemmas,
  getSpotCheckHistory,
  getSpotCheckJudgments,
  type SpotCheckRound,
  setSetting,
  spotCheckParts,
  type VocabChangeBatch,
} from '../../database'

beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))

// For "run" the answer at time 2 beats the one at 1, although it was added first. At equal times,
// as for "constructor", the one added later wins.
test('the last answer decides whether a word is known', async () => {
  const answer = { roundId: 'r', prevStatus: 'default' }
  await addSpotCheckEvidence([
    { ...answer, lemma: 'run', known: true, checkedAt: 2 },
    { ...answer, lemma: 'run', known: false, checkedAt: 1 },
    { ...answer, lemma: 'constructor', known: true, checkedAt: 3 },
    { ...answer, lemma: 'constructor', known: false, checkedAt: 3 },
  ])
  expect(await getSpotCheckJudgments()).toEqual(
    new Map([
      ['run', true],
      ['constructor', false],
    ]),
  )
})

test('the last ten rounds are kept, a repeated one in its place', async () => {
  // Damaged history counts as empty, so appending still works.
  await setSetting('vocab_spot_check_history', '{damaged')
  const round = (i: number, lemma = `w${i}`) =>
    ({ roundId: `r${i}`, checkedLemmas: [lemma] }) as SpotCheckRound
  for (let i = 1; i <= 11; i++) await appendSpotCheckHistory(round(i))
  // Round 10 keeps second place instead of moving to the front, and its new lemma replaces "w10".
  // Round 1 has already dropped out as the eleventh.
  await appendSpotCheckHistory(round(10, 'again'))
  const rounds = await getSpotCheckHistory()
  expect(rounds.map(({ roundId }) => roundId).join()).toBe('r11,r10,r9,r8,r7,r6,r5,r4,r3,r2')
  // The lemmas come from the three newest rounds.
  expect(await getRecentCheckedLemmas()).toEqual(new Set(['w11', 'again', 'w9']))
})

test('changes are listed newest first and added up by day', async () => {
  const noon = new Date('2024-01-01T12:00').getTime()
  const batch = (timestamp: number, fields: Partial<VocabChangeBatch>) =>
    ({ timestamp, source: 'review', netChange: 0, ...fields }) as VocabChangeBatch
  await addChangeBatches([
    batch(noon, { changeType: 'reMastered', netChange: 5 }),
    batch(noon + 9, { changeType: 'again', netChange: -1 }),
    batch(noon, {
      changeType: 'spotCheck',
      source: 'spot_check',
      netChange: -2,
      lemmaKnown: [true, false, false],
    }),
  ])
  const all = await getChangeBatches(0, 9)
  expect(all.map(({ changeType }) => changeType)).toEqual(['again', 'spotCheck', 'reMastered'])
  // The offset applies after the source filter: "again" is skipped and "reMastered" is left.
  expect(await getChangeBatches(1, 9, 'review')).toMatchObject([{ changeType: 'reMastered' }])
  expect([await getChangeBatchCount(), await getChangeBatchCount('review')]).toEqual([3, 2])
  // The end of the range is exclusive, so the change at `noon + 9` is left out.
  expect(await getChangeBatchesInRange(noon, noon + 9)).toHaveLength(2)
  expect(all.map(spotCheckParts)).toEqual([null, { confirm: 1, correct: 2 }, null])
  // 5 - 1 - 2 = 2, all on one local day.
  expect(aggregateByDay(all)).toEqual(new Map([['2024-01-01', 2]]))
})
