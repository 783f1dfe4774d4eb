/*
 * Plays two weeks of tests, reviews, readings, saves and look-ups against the in-memory database,
 * and checks the recorded day totals against figures counted by hand. The event helpers write rows
 * dated by the faked clock, then a snapshot recounts the known words and logs what changed. The
 * module-level estimate links the steps: `takeTest` moves it and the later snapshots count with
 * it. The events build on each other, so their order matters. A second test derives day totals
 * from batches alone.
 */
import 'fake-indexeddb/auto'
import { afterEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { madeUpTable, wordOfRank } from '../../../../tests/fixtures/frequencyTable'
import {
  aggregateByDay,
  db,
  getChangeBatches,
  getDayTotals,
  SEC_PER_DAY,
  type StagedWord,
  setSetting,
  type VocabChangeBatch,
} from '../../../db/database'
import { wordsBetweenSizes } from '../../rankedWords'
import { buildVocabSizeSeries } from '../../useWeekVocabSeries'
import { getCachedVocabularySnapshot } from '../../vocabularySnapshot'
import { sumsByDay } from '../daySections'
import { writeMleChangeBatch } from '../vocabChangeLogWriter'
import { changeLogSettled } from '../writeQueue'

const table = madeUpTable(200)
let estimate = 0

async function takeTest(size: number) {
  const before = estimate
  estimate = size
  await setSetting(
    'vocab_test_latest',
    JSON.stringify({ testedAt: Date.now(), estimateSize: size }),
  )
  // Not awaited, so that the test's batch is queued before this snapshot's diff. If the diff came
  // first, it would store a total that already includes the moved words, and the batch would show
  // no change.
  const total = getCachedVocabularySnapshot(size, table).then(({ totalKnown }) => totalKnown)
  await writeMleChangeBatch(before, size, wordsBetweenSizes(table, before, size), total)
}

async function review(ranks: number[], ease: number) {
  const log = { ease, interval: ease * 20 * SEC_PER_DAY, lastInterval: 0, easeFactor: 0 }
  for (const id of ranks) {
    // `put` rather than `add`, since 101, 102 and others come up again: day 3 fails two cards that
    // day 2 had passed.
    await db.cards.put(makeCard({ id, front: wordOfRank(id) }))
    await db.revlogs.add({ ...log, cardId: id, reviewAt: Date.now() })
  }
}

async function read(...ranks: number[]) {
  const unit = { bookId: 1, sectionHref: '', lemmas: ranks.map(wordOfRank), visibleAt: Date.now() }
  // Three units, because a word needs three readings to be recognised. Rank 60 lies within the
  // estimate of 100 and adds nothing, so day 6 gains 2, not 3.
  await db.readingExposureUnits.bulkAdd(
    [1, 2, 3].map((i) => ({ ...unit, unitKey: `${ranks} ${i}` })),
  )
}

const save = (rank: number) =>
  db.stagedWords.add({ word: wordOfRank(rank), createdAt: Date.now() } as StagedWord)

const lookUp = (rank: number) =>
  db.wordLookups.put({ word: wordOfRank(rank), bookId: 1, count: 1, lastLookupAt: Date.now() })

/** What happens late on days of March, with the known words and the day's change counted by hand. */
const HISTORY: [day: number, event: () => Promise<unknown>, total: number, change: number][] = [
  [1, () => takeTest(100), 100, 0],
  [2, () => review([101, 102, 103, 104, 105, 106, 107, 108, 109, 110], 3), 110, 10],
  [3, () => review([101, 102], 0), 108, -2],
  [4, () => save(50), 107, -1],
  [5, () => db.stagedWords.clear(), 108, 1],
  [6, () => read(60, 111, 112), 110, 2],
  [8, () => lookUp(111), 109, -1],
  [9, () => review([112], 3), 109, 0],
  [10, () => takeTest(150), 148, 39],
  [13, () => db.cards.bulkDelete([101, 103]), 149, 1],
  [14, () => takeTest(90), 98, -51],
]

afterEach(() => void vi.useRealTimers())

test('every day changes the total as counted by hand, also when that is seen after midnight', async () => {
  // Only `Date` is faked; fake-indexeddb needs real timers to finish its requests.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const [day, event, total] of HISTORY) {
    vi.setSystemTime(new Date(2024, 2, day, 23, 50))
    await event()
    // On even days the snapshot comes after midnight, so the change must be dated by its event.
    // Clearing the saved words and deleting cards leave no event time, so they stand on odd days,
    // where the present time is still the right day.
    if (day % 2 === 0) vi.setSystemTime(new Date(2024, 2, day + 1, 0, 10))
    expect((await getCachedVocabularySnapshot(estimate, table)).totalKnown).toBe(total)
    await changeLogSettled()
  }
  const totals = await getDayTotals()
  const changes = sumsByDay(totals)
  const changeOn = (day: number) => changes.get(`2024-03-${String(day).padStart(2, '0')}`)?.change
  expect(HISTORY.map(([day]) => [day, changeOn(day)])).toEqual(
    HISTORY.map(([day, , , change]) => [day, change]),
  )

  const lastNight = new Date(2024, 2, 14, 23, 59).getTime()
  // From 7 to 14 March; days without an event repeat the total before them, and 98 - 110 = -12.
  const week = { points: [110, 109, 109, 148, 148, 148, 149, 98], netChange: -12 }
  expect(buildVocabSizeSeries(totals, 98, lastNight)).toEqual(week)
  const added = aggregateByDay(await getChangeBatches(0, 99, 'review'))
  // On the 9th, word 112 was already known from reading, so its review adds 0 to the total.
  expect([added.get('2024-03-02'), added.get('2024-03-09')]).toEqual([10, 0])
})

test('a log from before the totals were recorded tells them', async () => {
  await db.settings.clear()
  await db.vocabChangeLog.clear()
  const batch = (day: number, changeType: string, netChange: number, totalAfter: number) =>
    ({
      timestamp: new Date(2024, 2, day).getTime(),
      changeType,
      netChange,
      totalAfter,
    }) as VocabChangeBatch
  await db.vocabChangeLog.bulkAdd([
    batch(3, 'newMastered', 10, 3010),
    batch(5, 'readingConfirmed', 7, 3010),
    batch(6, 'again', -1, 3009),
  ])
  // The first day's 10 needs a starting total of 3000, from 3010 - 10. The 7 confirmed words leave
  // the total at 3010, so that day gives 0.
  const changes = [...sumsByDay(await getDayTotals()).values()].map(({ change }) => change)
  expect(changes).toEqual([10, 0, -1])
})
