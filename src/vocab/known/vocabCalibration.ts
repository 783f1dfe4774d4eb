/** From the test's one number to a status for every word: the evidence is applied in this order. */

import { type Card, isMasteredRevlog, type RevlogEntry } from '../../db/database'
import { dateKey } from '../../utils/time/days'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { sum } from '../numbers'
import { wordsBetweenSizes } from '../rankedWords'
import { frontLemmaFinderOf } from './lemmas'
import {
  KNOWN_STATUSES,
  type MonthlyGrowth,
  NO_WORDS,
  type VocabularySnapshot,
  type WordStatus,
} from './wordStatus'

/**
 * Narrowed to the fields read below, so a caller may pass partial rows instead of whole cards and
 * review logs.
 */
export interface Reviews {
  cards: Pick<Card, 'id' | 'front'>[]
  revlogs: Pick<RevlogEntry, 'cardId' | 'ease' | 'interval' | 'reviewAt'>[]
}

/** The times of a word's latest reviews over all its cards, 0 where there is none. */
interface ReviewTimes {
  reviewedAt: number
  failedAt: number
  masteredAt: number
}

/**
 * Each of these statuses is also the name of a counter in VocabularyCounts, which lets
 * withStatuses use the status as the key to raise.
 */
type EvidenceStatus = Extract<WordStatus, `reading${string}` | `spotCheck${string}`>

export const READING_RECOGNITION_MIN_EXPOSURES = 3

/**
 * One shared object that stands in for missing times, so it must not be written to;
 * reviewTimesByLemma copies it before filling in a card's times.
 */
const NEVER_REVIEWED: ReviewTimes = { reviewedAt: 0, failedAt: 0, masteredAt: 0 }
const EASE_AGAIN = 0

/**
 * baselineRank is a number of words here, not a rank to compare with: 3000 takes the first 3000
 * entries of the ranked list, even where ranks have gaps or ties. A table with fewer ranked words
 * gives them all.
 */
export function baselineWordSet(table: CocaFrequencyTable, baselineRank: number): Set<string> {
  return new Set(wordsBetweenSizes(table, 0, baselineRank))
}

/** The baseline, corrected by the reviews of the user's cards. */
export function calibrateVocabulary({
  cocaData,
  baselineRank,
  ...reviews
}: Reviews & { cocaData: CocaFrequencyTable; baselineRank: number }): VocabularySnapshot {
  const baseline = baselineWordSet(cocaData, baselineRank)
  const reviewTimes = reviewTimesByLemma(reviews, cocaData)
  const wordStatuses = new Map<string, WordStatus>()
  const knownWords = new Set<string>()
  const masteryTimes: number[] = []
  const counts = { default: 0, again: 0, reMastered: 0, newMastered: 0, unknown: 0 }
  // The table drives the loop, not the reviews, so words without a card get a status too and a
  // lemma outside the table gets none.
  for (const word of Object.keys(cocaData)) {
    const times = reviewTimes.get(word) ?? NEVER_REVIEWED
    const status = reviewStatus(times, baseline.has(word))
    wordStatuses.set(word, status)
    counts[status] += 1
    if (!KNOWN_STATUSES.has(status)) continue
    knownWords.add(word)
    // Only known words enter the growth, each at most once. A baseline word mastered without a
    // failure keeps the status default but still counts in its month.
    if (times.masteredAt > 0) masteryTimes.push(times.masteredAt)
  }
  return {
    ...NO_WORDS,
    knownWords,
    totalKnown: knownWords.size,
    monthlyGrowth: growthByMonth(masteryTimes, knownWords.size),
    baselineRank,
    defaultMastered: counts.default,
    againWords: counts.again,
    reMastered: counts.reMastered,
    newMastered: counts.newMastered,
    wordStatuses,
  }
}

/** A baseline word that the user had to save was not known after all. */
export function applyReadingPenalty(
  snapshot: VocabularySnapshot,
  savedLemmas: ReadonlySet<string>,
): VocabularySnapshot {
  // Only default words are penalised. Where reviews have already led to another status, saving the
  // word changes nothing.
  const penalised = [...savedLemmas].filter(
    (lemma) => snapshot.wordStatuses.get(lemma) === 'default',
  )
  return withStatuses(snapshot, new Map(penalised.map((lemma) => [lemma, 'readingPenalty'])))
}

/** A word that was read often enough without being looked up or saved is known. */
export function applyReadingRecognition(
  snapshot: VocabularySnapshot,
  readingCounts: ReadonlyMap<string, number>,
  savedLemmas: ReadonlySet<string>,
  baseline: ReadonlySet<string>,
  minExposures = READING_RECOGNITION_MIN_EXPOSURES,
): VocabularySnapshot {
  const changes = new Map<string, EvidenceStatus>()
  for (const [lemma, count] of readingCounts) {
    // The limit is inclusive: with the default of 3, a third exposure is enough.
    if (savedLemmas.has(lemma) || count < minExposures) continue
    // A lemma without a status counts as unknown, so reading can add it to the snapshot. An again
    // word matches neither case below: reading alone does not undo a failed review.
    const status = snapshot.wordStatuses.get(lemma) ?? 'unknown'
    if (baseline.has(lemma) && status === 'default') changes.set(lemma, 'readingConfirmed')
    if (!baseline.has(lemma) && status === 'unknown') changes.set(lemma, 'readingRecognized')
  }
  return withStatuses(snapshot, changes)
}

/** The user's own answer overrides all other evidence. */
export function applySpotCheckEvidence(
  snapshot: VocabularySnapshot,
  judgments: ReadonlyMap<string, boolean>,
): VocabularySnapshot {
  const changes = new Map<string, EvidenceStatus>()
  // The present status is not looked at, so a word that already counts as known is still marked
  // and counted as confirmed, without changing the total.
  for (const [lemma, known] of judgments) {
    changes.set(lemma, known ? 'spotCheckConfirmed' : 'spotCheckCorrected')
  }
  return withStatuses(snapshot, changes)
}

export function reviewTimesByLemma(
  { cards, revlogs }: Reviews,
  table: CocaFrequencyTable,
): Map<string, ReviewTimes> {
  // Times are gathered by card first, so the logs may come in any order and each front is resolved
  // only once. Logs whose card is not in the list drop out in the second pass.
  const byCard = new Map<number, ReviewTimes>()
  for (const log of revlogs) {
    let times = byCard.get(log.cardId)
    if (!times) {
      times = { ...NEVER_REVIEWED }
      byCard.set(log.cardId, times)
    }
    times.reviewedAt = Math.max(times.reviewedAt, log.reviewAt)
    // A failed review is never tested for mastery. One that neither fails nor masters moves
    // reviewedAt alone.
    if (log.ease === EASE_AGAIN) times.failedAt = Math.max(times.failedAt, log.reviewAt)
    else if (isMasteredRevlog(log)) times.masteredAt = Math.max(times.masteredAt, log.reviewAt)
  }
  const lemmaOfFront = frontLemmaFinderOf(table)
  const byLemma = new Map<string, ReviewTimes>()
  for (const { id, front } of cards) {
    const times = byCard.get(id)
    // A card without reviews skips the lemma lookup and, like a front without a lemma, is passed
    // over.
    const lemma = times && lemmaOfFront(front)
    if (!lemma) continue
    // Cards with the same lemma are merged field by field, so a failure on one card outweighs an
    // earlier mastery on another. The result is a new object, which leaves the shared fallback
    // untouched.
    const others = byLemma.get(lemma) ?? NEVER_REVIEWED
    byLemma.set(lemma, {
      reviewedAt: Math.max(times.reviewedAt, others.reviewedAt),
      failedAt: Math.max(times.failedAt, others.failedAt),
      masteredAt: Math.max(times.masteredAt, others.masteredAt),
    })
  }
  return byLemma
}

function reviewStatus({ failedAt, masteredAt }: ReviewTimes, isBaseline: boolean) {
  // The later event decides, and a tie counts as failed. Failed at 5 and mastered at 8 gives
  // reMastered in the baseline and newMastered outside it; the reverse gives again and unknown.
  const isMastered = masteredAt > failedAt
  if (!isBaseline) return isMastered ? 'newMastered' : 'unknown'
  if (failedAt === 0) return 'default'
  return isMastered ? 'reMastered' : 'again'
}

function growthByMonth(masteryTimes: number[], totalKnown: number): MonthlyGrowth[] {
  const addedByMonth = new Map<string, number>()
  for (const time of masteryTimes) {
    const month = dateKey(time).slice(0, 7)
    addedByMonth.set(month, (addedByMonth.get(month) ?? 0) + 1)
  }
  // Starts from the known words without a mastery time, so that the last month ends at totalKnown.
  // With 100 known, 3 added in January and 2 in February, it starts at 95 and yields 98 and 100.
  // Months without additions get no entry.
  let total = totalKnown - sum(addedByMonth.values())
  return [...addedByMonth.keys()].sort().map((month) => {
    const added = addedByMonth.get(month)!
    total += added
    return { month, total, added }
  })
}

/** A changed copy, or the snapshot itself when nothing changes. */
function withStatuses(
  snapshot: VocabularySnapshot,
  changes: ReadonlyMap<string, EvidenceStatus>,
): VocabularySnapshot {
  if (changes.size === 0) return snapshot
  // The set and the map are copied before the loop writes to them, because the given snapshot is
  // shared.
  const knownWords = new Set(snapshot.knownWords)
  const wordStatuses = new Map(snapshot.wordStatuses)
  const changed = { ...snapshot, knownWords, wordStatuses }
  for (const [lemma, status] of changes) {
    wordStatuses.set(lemma, status)
    if (KNOWN_STATUSES.has(status)) knownWords.add(lemma)
    else knownWords.delete(lemma)
    // The counter of the replaced status is not lowered: a default word that is penalised stays in
    // defaultMastered.
    changed[status] += 1
  }
  changed.totalKnown = knownWords.size
  // The evidence has no months of its own here, but the growth must end at the total.
  const change = changed.totalKnown - snapshot.totalKnown
  // Every month shifts by the same amount and keeps its added: totals of 98 and 100 with a change
  // of -4 become 94 and 96.
  changed.monthlyGrowth = snapshot.monthlyGrowth.map((growth) => ({
    ...growth,
    total: growth.total + change,
  }))
  return changed
}
