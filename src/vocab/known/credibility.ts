/*
 * Rates how much evidence stands behind a vocabulary snapshot, as a percentage. Each status has a
 * weight, and the mean over the known words is blended with the mean over recently active lemmas.
 * `readCredibility` collects those lemmas from spot checks, lookups and reviews, then leaves the
 * arithmetic to `computeCredibility`, which reads no database and can be tested alone.
 */
import { db, getCardFronts } from '../../db/database'
import { DAY_MS } from '../../utils/time/days'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { roundTo, sum } from '../numbers'
import { frontLemmaFinderOf, lemmaFinderOf } from './lemmas'
import { rowsOrNone } from './readingEvidence'
import type { VocabularySnapshot, WordStatus } from './wordStatus'

const CRED_RECENT_DAYS = 14
const CRED_RECENT_MIN_ACTIVE = 20

/**
 * A status that is missing here weighs 0, except `default`, whose weight depends on the
 * pseudowords.
 */
const EVIDENCE_WEIGHTS: Partial<Record<WordStatus, number>> = {
  reMastered: 0.95,
  newMastered: 0.95,
  spotCheckConfirmed: 0.9,
  readingConfirmed: 0.6,
  readingRecognized: 0.6,
}

export async function readCredibility(
  snapshot: VocabularySnapshot,
  pseudowordRatio: number,
  table: CocaFrequencyTable,
): Promise<number> {
  return computeCredibility(snapshot, pseudowordRatio, await loadActiveLemmas(table))
}

/** How well the known words are backed by evidence, in percent; recent words weigh extra. */
export function computeCredibility(
  { wordStatuses, totalKnown }: VocabularySnapshot,
  pseudowordRatio: number,
  activeLemmas: ReadonlySet<string>,
): number {
  const weightOf = (status: WordStatus = 'unknown') => statusCredibility(status, pseudowordRatio)
  // Unknown words add 0 to the sum and are not in the divisor. The 1 avoids dividing by zero when
  // no word is known.
  const overall = sum(Array.from(wordStatuses.values(), weightOf)) / (totalKnown || 1)
  const recent = new Set(activeLemmas)
  // Words backed by reading count as recent whenever they were read, as the snapshot holds no time
  // for them.
  for (const [lemma, status] of wordStatuses) {
    if (status === 'readingConfirmed' || status === 'readingRecognized') recent.add(lemma)
  }
  // Below 20 lemmas the mean would hang on a few words, so the overall value takes its place. A
  // recent lemma that is unknown weighs 0 but still counts in the divisor. With 0.5 overall and
  // 0.9 recent, the result is 35 + 27 = 62.
  const recentMean =
    recent.size >= CRED_RECENT_MIN_ACTIVE
      ? sum(Array.from(recent, (lemma) => weightOf(wordStatuses.get(lemma)))) / recent.size
      : overall
  return Math.min(100, roundTo((0.7 * overall + 0.3 * recentMean) * 100, 2))
}

/** The lemmas that were checked, looked up or reviewed in the last days. */
async function loadActiveLemmas(
  table: CocaFrequencyTable,
  days = CRED_RECENT_DAYS,
): Promise<Set<string>> {
  const since = Date.now() - days * DAY_MS
  // Each source may fail by itself and then counts as empty.
  const [checks, lookups, fronts] = await Promise.all([
    rowsOrNone(db.vocabSpotChecks.where('checkedAt').aboveOrEqual(since).toArray()),
    rowsOrNone(db.wordLookups.where('lastLookupAt').aboveOrEqual(since).toArray()),
    rowsOrNone(frontsReviewedSince(since)),
  ])
  const lemmas = [
    ...checks.map(({ lemma }) => lemma),
    ...lookups.map(({ word }) => lemmaFinderOf(table)(word)),
    ...fronts.map((front) => frontLemmaFinderOf(table)(front)),
  ]
  return new Set(lemmas.filter((lemma) => lemma !== null))
}

/** The baseline is trusted less the more pseudowords the user claimed to know. */
function statusCredibility(status: WordStatus, pseudowordRatio: number): number {
  // A ratio of 0.1 gives 0.4; from 0.3 upwards the weight stays at 0.2.
  return status === 'default'
    ? Math.max(0.2, 0.5 - pseudowordRatio)
    : (EVIDENCE_WEIGHTS[status] ?? 0)
}

/**
 * Reviews whose card no longer exists drop out, because the search goes through the present cards.
 */
async function frontsReviewedSince(since: number): Promise<string[]> {
  const logs = await db.revlogs.where('reviewAt').aboveOrEqual(since).toArray()
  const reviewed = new Set(logs.map(({ cardId }) => cardId))
  const cards = await getCardFronts()
  return cards.filter(({ id }) => reviewed.has(id)).map(({ front }) => front)
}
