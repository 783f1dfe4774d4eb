/*
 * Dates status changes by looking up the events behind them in the reviews, saved words, look-ups,
 * readings and spot checks. Each new status selects the sources that could have caused it, these
 * are read in parallel, and the latest time found for a lemma wins. A lemma without a time is left
 * out of the result, and the log writer then uses the present time.
 */
import { db, isSentenceAlone } from '../../db/database'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { bestLemma } from '../cocaLemma'
import { lemmaFinderOf } from '../known/lemmas'
import { lookupTimesByLemma, readPageLemmas, rowsOrNone } from '../known/readingEvidence'
import {
  READING_RECOGNITION_MIN_EXPOSURES,
  type Reviews,
  reviewTimesByLemma,
} from '../known/vocabCalibration'
import type { WordStatus } from '../known/wordStatus'
import type { StatusChange } from './statusChanges'

/**
 * A lemma may occur more than once, and a time of 0 means that none was found.
 */
type LemmaTimes = [lemma: string, time: number][]

/**
 * When the event happened that caused each change; reads only the tables that the changes need. A
 * word can be lost to a failed review, by being saved or by being looked up.
 */
export async function resolveChangeTimes(
  changes: StatusChange[],
  table: CocaFrequencyTable,
  reviews: Reviews,
): Promise<Map<string, number>> {
  const find = (
    statuses: WordStatus[],
    timesOf: (lemmas: string[]) => LemmaTimes | Promise<LemmaTimes>,
  ) => {
    const matching = changes.filter(({ newStatus }) => statuses.includes(newStatus))
    return matching.length > 0 ? timesOf(matching.map(({ lemma }) => lemma)) : []
  }
  const times = await Promise.all([
    find(['newMastered', 'reMastered', 'again', 'unknown'], (lemmas) =>
      reviewTimes(lemmas, table, reviews),
    ),
    find(['readingPenalty', 'unknown'], (lemmas) => savingTimes(lemmas, table)),
    find(['unknown'], (lemmas) => lookupTimes(lemmas, table)),
    find(['readingConfirmed', 'readingRecognized'], (lemmas) => recognitionTimes(lemmas, table)),
    find(['spotCheckConfirmed', 'spotCheckCorrected'], spotCheckTimes),
  ])
  const latest = new Map<string, number>()
  for (const [lemma, time] of times.flat()) {
    // Starting from 0 with a strict comparison keeps the zero times out of the map.
    if (time > (latest.get(lemma) ?? 0)) latest.set(lemma, time)
  }
  return latest
}

function reviewTimes(lemmas: string[], table: CocaFrequencyTable, reviews: Reviews): LemmaTimes {
  const times = reviewTimesByLemma(reviews, table)
  return lemmas.map((lemma) => [lemma, times.get(lemma)?.reviewedAt ?? 0])
}

async function savingTimes(lemmas: string[], table: CocaFrequencyTable): Promise<LemmaTimes> {
  const saved = await db.stagedWords.where('word').anyOfIgnoreCase(lemmas).toArray()
  const times = new Map<string, number>()
  for (const { word, createdAt } of saved.filter((row) => !isSentenceAlone(row))) {
    const lemma = word.toLowerCase()
    // A saved form that belongs to another lemma is passed over. Rows that differ only in case,
    // such as "Cat" and "cat", share a key, and the first one read gives the time.
    if (bestLemma(lemma, table) === lemma && !times.has(lemma)) times.set(lemma, createdAt)
  }
  return [...times]
}

async function lookupTimes(lemmas: string[], table: CocaFrequencyTable): Promise<LemmaTimes> {
  const lookedUpAt = await lookupTimesByLemma(table)
  return lemmas.map((lemma) => [lemma, lookedUpAt.get(lemma) ?? 0])
}

/** The reading that made a word's count since its last lookup reach the minimum. */
async function recognitionTimes(lemmas: string[], table: CocaFrequencyTable): Promise<LemmaTimes> {
  const lookedUpAt = await lookupTimesByLemma(table)
  const undated = new Set(lemmas)
  const times: LemmaTimes = []
  // Pages and sections get separate counts, so two pages and one section don't add up to three
  // readings.
  const createCounter = () => {
    const counts = new Map<string, number>()
    return (lemma: string, time: number) => {
      // A reading at the very time of the look-up doesn't count. With readings at 10, 20, 30 and
      // 40 and a look-up at 10, the third is at 40.
      if (time <= (lookedUpAt.get(lemma) ?? 0)) return
      const count = (counts.get(lemma) ?? 0) + 1
      counts.set(lemma, count)
      if (count < READING_RECOGNITION_MIN_EXPOSURES) return
      times.push([lemma, time])
      // Both loops check `undated` first, so a dated word is not counted further and keeps the
      // time at which it reached the minimum.
      undated.delete(lemma)
    }
  }
  const pages = await readPageLemmas(table)
  const countOnPage = createCounter()
  await pages.forEachLemma((number, readAt) => {
    const lemma = pages.lemmas[number]!
    if (undated.has(lemma)) countOnPage(lemma, readAt)
  })
  // Section records are read just for words that the pages could not date.
  if (undated.size > 0) {
    const lemmaOf = lemmaFinderOf(table)
    const countInSection = createCounter()
    // Oldest first, since the count has to reach the minimum at the right reading.
    for (const row of await rowsOrNone(db.readingExposure.orderBy('recordedAt').toArray())) {
      for (const lemma of row.lemmas?.map(lemmaOf) ?? []) {
        if (lemma !== null && undated.has(lemma)) countInSection(lemma, row.recordedAt)
      }
    }
  }
  return times
}

async function spotCheckTimes(lemmas: string[]): Promise<LemmaTimes> {
  // A lemma checked several times yields several pairs, of which the caller keeps the latest.
  const checks = await db.vocabSpotChecks.where('lemma').anyOf(lemmas).toArray()
  return checks.map(({ lemma, checkedAt }) => [lemma, checkedAt])
}
