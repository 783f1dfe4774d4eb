/*
 * Feeds made-up word statuses straight to the change log writer and reads back the batches it
 * stores. Most tests call `diff` twice: the first call sets the state to compare with, and the
 * second logs the difference. They cover how changes are grouped, dated and totalled, what happens
 * when calls overlap or a write fails, and how a vocabulary test's batch finds its total. The last
 * test goes through real snapshots instead.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { tableOf } from '../../../../tests/fixtures/frequencyTable'
import { changeOfTotal, db, getSetting, setSetting } from '../../../db/database'
import { KNOWN_STATUSES, type WordStatus } from '../../known/wordStatus'
import { getCachedVocabularySnapshot } from '../../vocabularySnapshot'
import { detectAndWriteChanges, writeMleChangeBatch } from '../vocabChangeLogWriter'
import { changeLogSettled } from '../writeQueue'

const WORDS = ['cat', 'dog', 'eel', 'fox']
const table = tableOf({ cat: 1, dog: 2, eel: 3, fox: 4 })
const cards = WORDS.map((front, id) => ({ id, front }))

/** The statuses of the first words, beside 100 known ones; `minutes` are their review times. */
function diff(statuses: WordStatus[], minutes: number[] = []) {
  const total = 100 + statuses.filter((status) => KNOWN_STATUSES.has(status)).length
  // A review's index is its card's id, and so its word's place in `WORDS`. The ease stays 3 even
  // for 'again', as the statuses are given and the logs only supply times.
  const logs = minutes.map((at, cardId) => ({
    cardId,
    ease: 3,
    interval: 0,
    reviewAt: at * 60_000,
  }))
  const byWord = new Map(statuses.map((status, i) => [WORDS[i]!, status]))
  return detectAndWriteChanges(byWord, total, table, cards, logs)
}

async function logged() {
  const batches = await db.vocabChangeLog.toArray()
  return batches.map((b) => `${b.changeType} ${b.lemmas} ${b.netChange} → ${b.totalAfter}`)
}

// A stored status from an earlier test would turn the first `diff` from a mere baseline into a
// logged change.
beforeEach(async () => void (await Promise.all(db.tables.map((stored) => stored.clear()))))
afterEach(() => void vi.restoreAllMocks())

// A word missing before counts as unknown. A return to 'default' has no source and so no batch. In
// the mixed `newMastered` row both words are confirmed, giving 2, though the total rises by 1
// only.
test.each<[WordStatus[], WordStatus[], string[]]>([
  [['default'], ['readingConfirmed'], ['readingConfirmed cat 1 → 101']],
  [[], ['readingRecognized'], ['readingRecognized cat 1 → 101']],
  [['default'], ['readingPenalty'], ['readingPenalty cat -1 → 100']],
  [['readingPenalty'], ['default'], []],
  [
    ['readingRecognized', 'unknown'],
    ['newMastered', 'newMastered'],
    ['newMastered cat,dog 2 → 102'],
  ],
  [
    ['default', 'default'],
    ['spotCheckConfirmed', 'spotCheckCorrected'],
    ['spotCheck cat,dog -1 → 101'],
  ],
])('from %j to %j, twice at the same time', async (before, after, batches) => {
  await diff(before)
  // Both calls queue up; the second finds its own statuses already stored and logs nothing.
  await Promise.all([diff(after), diff(after)])
  expect(await logged()).toEqual(batches)
})

test('changes are dated by their events and grouped by the hour', async () => {
  await diff(['unknown', 'unknown', 'unknown', 'default'])
  // Minutes 15 and 59 share hour 0, while 60 opens hour 1. Steps are sorted by their latest event,
  // so 'again' at 30 comes before the pair at 59. The total starts at 103 - 2 = 101 and goes 100,
  // 102, 103.
  await diff(['newMastered', 'newMastered', 'newMastered', 'again'], [60, 15, 59, 30])
  expect(await logged()).toEqual([
    'again fox -1 → 100',
    'newMastered dog,eel 2 → 102',
    'newMastered cat 1 → 103',
  ])
})

test.each([
  ['its third reading', 0, 30],
  ['the third since it was looked up', 10, 40],
])('a word is recognised at %s', async (_, lastLookupAt, timestamp) => {
  await diff(['unknown'])
  await db.wordLookups.add({ word: 'cats', bookId: 1, count: 1, lastLookupAt })
  // Both forms belong to one lemma, and a page must count once for it; otherwise the second page
  // would already reach three.
  const unit = { bookId: 1, sectionHref: '', unitKey: '', lemmas: ['cat', 'cats'] }
  await db.readingExposureUnits.bulkAdd(
    [40, 10, 30, 20].map((visibleAt) => ({ ...unit, visibleAt })),
  )
  await diff(['readingRecognized'])
  expect(await db.vocabChangeLog.toArray()).toMatchObject([{ timestamp }])
})

test('neither damaged statuses nor a failed write stop the log or repeat a change', async () => {
  await setSetting('vocab_status_snapshot', '{"cat":')
  await diff(['default'])
  vi.spyOn(db.settings, 'put').mockRejectedValueOnce(new Error('full'))
  // The failed write rolls back batches and statuses together, so the next call still sees the
  // change and logs it once.
  await expect(diff(['again'])).rejects.toThrow('full')
  await diff(['again'])
  expect(await logged()).toEqual(['again cat -1 → 100'])
})

test.each([
  ['the counted total', 5, 99, 99, -1],
  ['the stored total and the change when counting failed', 5, null, 98, -2],
  ['not a stored total whose test record is lost', 0, null, 3, 0],
])("a test's batch ends on %s", async (_, oldSize, counted, totalAfter, change) => {
  // Stores a total of 100. With no count, two words lost from it give 98; with an old size of 0 it
  // is ignored and the new size, 3, is taken.
  await diff([])
  await writeMleChangeBatch(oldSize, 3, ['cat', 'dog'], Promise.resolve(counted))
  const [batch] = await db.vocabChangeLog.toArray()
  expect([batch!.totalAfter, changeOfTotal(batch!)]).toEqual([totalAfter, change])
  expect(JSON.parse(batch!.meta!)).toMatchObject({ from: oldSize, to: 3 })
  expect(await getSetting('vocab_snapshot_total')).toBe(String(totalAfter))
})

test("a snapshot for an earlier test's estimate leaves the log alone", async () => {
  await setSetting('vocab_test_latest', '{"estimateSize":3}')
  await getCachedVocabularySnapshot(3, table)
  // Its estimate of 1 differs from the stored test's 3, so it must not replace the total.
  await getCachedVocabularySnapshot(1, table)
  await changeLogSettled()
  expect(await getSetting('vocab_snapshot_total')).toBe('3')
})
