/*
 * Runs the vocabulary estimate against an in-memory database and a table of three words. Most
 * cases are written as short event scripts: each event stores one row with a rising time, then a
 * snapshot is built from all rows and the word's status is compared together with the total. The
 * later tests call the single steps directly, for card fronts, monthly growth and credibility, and
 * finally check when a cached snapshot is shared.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { madeUpTable, tableOf } from '../../../../tests/fixtures/frequencyTable'
import { db, SEC_PER_DAY, type StagedWord } from '../../../db/database'
import { changeLogSettled } from '../../changeLog/writeQueue'
import { getCachedVocabularySnapshot, getVocabularyStamp } from '../../vocabularySnapshot'
import { buildVocabularySnapshot } from '../buildSnapshot'
import { computeCredibility } from '../credibility'
import { extractLemma } from '../lemmas'
import { applySpotCheckEvidence, calibrateVocabulary } from '../vocabCalibration'

const table = tableOf({ run: 1, apple: 2, harpoon: 3 })

/** What happens to a word, one event after the other. */
const EVENTS = {
  // The review events take no word: they belong to card 1, which the test adds for the word
  // beforehand.
  fail: (at: number) => review(at, 0, 0),
  easy30: (at: number) => review(at, 5, 30),
  good30: (at: number) => review(at, 3, 30),
  hard89: (at: number) => review(at, 2, 89),
  hard90: (at: number) => review(at, 2, 90),
  save: (createdAt: number, word: string) => db.stagedWords.add({ word, createdAt } as StagedWord),
  saveSentence: (createdAt: number, word: string) =>
    db.stagedWords.add({
      word,
      createdAt,
      definition: '',
      highlightInReader: false,
    } as StagedWord),
  lookUp: (lastLookupAt: number, word: string) =>
    db.wordLookups.put({ word, bookId: 1, count: 1, lastLookupAt }),
  // Two forms of one lemma stand on the page and must count once. Otherwise the two reads after a
  // `lookUp` would count as four and the word would pass as recognized.
  read: (visibleAt: number, word: string) =>
    db.readingExposureUnits.add({
      bookId: 1,
      sectionHref: 'one',
      unitKey: String(visibleAt),
      lemmas: [word, `${word}s`],
      visibleAt,
    }),
  // Uses the same section as `read`, so that a single page read there is enough to make these rows
  // not count.
  oldRead: (at: number, word: string) =>
    db.readingExposure.add({
      bookId: at,
      sectionHref: 'one',
      lemmas: [word],
      dwellStartMs: at,
      dwellEndMs: at,
      recordedAt: at,
    }),
  yes: (at: number, word: string) => check(at, word, true),
  no: (at: number, word: string) => check(at, word, false),
}

function review(reviewAt: number, ease: number, days: number) {
  const interval = days * SEC_PER_DAY
  return db.revlogs.add({ cardId: 1, ease, interval, lastInterval: 0, easeFactor: 0, reviewAt })
}

function check(checkedAt: number, lemma: string, known: boolean) {
  return db.vocabSpotChecks.add({ roundId: '', lemma, known, prevStatus: '', checkedAt })
}

beforeEach(async () => {
  // A snapshot is returned before its change log is written. Without this wait, a late write could
  // land in the tables of the next test.
  await changeLogSettled()
  await Promise.all(db.tables.map((stored) => stored.clear()))
})

// The baseline holds run and apple, so the total starts at 2: losing apple makes it 1, gaining
// harpoon makes it 3. The pairs around a limit belong together, such as `hard89` and `hard90`, or
// three reads with and without a `lookUp` in between.
test.each([
  ['apple', 'good30', 'default', 2],
  ['apple', 'fail good30', 'again', 1],
  ['apple', 'fail easy30 save', 'reMastered', 2],
  ['apple', 'fail easy30 fail', 'again', 1],
  ['apple', 'save read read read', 'readingPenalty', 1],
  ['apple', 'saveSentence', 'default', 2],
  ['apple', 'saveSentence save', 'readingPenalty', 1],
  ['apple', 'read read read', 'readingConfirmed', 2],
  ['apple', 'read read read yes no', 'spotCheckCorrected', 1],
  ['harpoon', 'hard89', 'unknown', 2],
  ['harpoon', 'hard90', 'newMastered', 3],
  ['harpoon', 'lookUp read read read', 'readingRecognized', 3],
  ['harpoon', 'read read read lookUp read read', 'unknown', 2],
  ['harpoon', 'save read read read', 'unknown', 2],
  ['harpoon', 'oldRead oldRead oldRead', 'readingRecognized', 3],
  ['harpoon', 'oldRead oldRead oldRead read', 'unknown', 2],
  ['harpoon', 'fail yes', 'spotCheckConfirmed', 3],
])('with a baseline of two words, %s after "%s" is %s', async (word, events, status, total) => {
  await db.cards.add(makeCard({ id: 1, front: `[sound:${word}.mp3]${word}` }))
  for (const [i, event] of events.split(' ').entries()) {
    // Times start at 1 because 0 stands for "not looked up", and a read counts only if it is later
    // than the lookup.
    await EVENTS[event as keyof typeof EVENTS](i + 1, word)
  }
  const snapshot = await buildVocabularySnapshot(2, table)
  expect([snapshot.wordStatuses.get(word), snapshot.totalKnown]).toEqual([status, total])
})

// The sound is dropped before words are counted, so "an apple!" has two and passes, while "run for
// it" has three and gives null although run is in the table. "constructor" guards against finding
// a property that every object inherits.
test.each([
  ['<b>Running</b>', 'run'],
  ['[sound:an apple.mp3]an apple!', 'apple'],
  ['run for it', null],
  ['constructor', null],
])('the card "%s" teaches %s', (front, lemma) => {
  expect(extractLemma(front, table)).toBe(lemma)
})

test('growth is counted by the month of mastery and ends at the total', () => {
  const mastery = (cardId: number, day: string) => {
    return { cardId, ease: 5, interval: 30 * SEC_PER_DAY, reviewAt: Date.parse(day) }
  }
  // The reviews are given with the later month first, and February has none, so the result must be
  // sorted and skip the empty month.
  const reviewed = calibrateVocabulary({
    cards: ['apple', 'harpoon'].map((front, id) => ({ id, front })),
    revlogs: [mastery(0, '2024-03-15'), mastery(1, '2024-01-15')],
    cocaData: table,
    baselineRank: 1,
  })
  // Takes away the only baseline word. The two mastered words remain, so the growth has to start
  // at 1 instead of building on a baseline.
  const corrected = applySpotCheckEvidence(reviewed, new Map([['run', false]]))
  expect([corrected.totalKnown, corrected.monthlyGrowth]).toEqual([
    2,
    [
      { month: '2024-01', total: 1, added: 1 },
      { month: '2024-03', total: 2, added: 1 },
    ],
  ])
})

// Of 100 baseline words, 20 are confirmed at 0.9. At a ratio of 0.1 the other 80 weigh 0.4, giving
// (18 + 32) / 100 = 50 percent; at 0.4 they weigh 0.2, giving 34. With 20 recent words instead of
// 19, their own mean of 90 percent enters with a share of 0.3.
test.each([
  [0.1, 19, 50],
  [0.4, 19, 34],
  [0.1, 20, 0.7 * 50 + 0.3 * 90],
])('credibility at a pseudoword ratio of %d with %d recent words', (ratio, active, percent) => {
  const cocaData = madeUpTable(100)
  const checked = Object.keys(cocaData).slice(0, 20)
  const baseline = calibrateVocabulary({ cards: [], revlogs: [], cocaData, baselineRank: 100 })
  const snapshot = applySpotCheckEvidence(baseline, new Map(checked.map((word) => [word, true])))
  expect(computeCredibility(snapshot, ratio, new Set(checked.slice(0, active)))).toBe(percent)
  // Applying the evidence must leave the snapshot it started from unchanged.
  expect(baseline.wordStatuses.get(checked[0]!)).toBe('default')
})

test('callers share one snapshot until its inputs change', async () => {
  expect(await getVocabularyStamp(6500.4)).toBe('6500|0|0|0|0|0|0|0|0|none')
  const get = (rank = 2) => getCachedVocabularySnapshot(rank, table)
  const [first, second] = await Promise.all([get(), get()])
  expect(second).toBe(first)
  expect(await get()).toBe(first)
  // The new judgment has to end the sharing. It removes run from both estimates, so 2 becomes 1
  // and 3 becomes 2.
  await check(1, 'run', false)
  expect([(await get()).totalKnown, (await get(3)).totalKnown]).toEqual([1, 2])
})
