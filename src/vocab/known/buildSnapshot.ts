import { getCardFronts, getSpotCheckJudgments, readReviews } from '../../db/database'
import { createTimeSlicer } from '../../utils/yieldToMain'
import { detectAndWriteChanges } from '../changeLog/vocabChangeLogWriter'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { readVocabTestLatest } from '../vocabTestRecord'
import { readingPenaltyWords, readingRecognitionCounts } from './readingEvidence'
import {
  applyReadingPenalty,
  applyReadingRecognition,
  applySpotCheckEvidence,
  baselineWordSet,
  calibrateVocabulary,
} from './vocabCalibration'
import type { VocabularySnapshot } from './wordStatus'

/** Reads all evidence. The change log learns of the result in the background. */
export async function buildVocabularySnapshot(
  baselineRank: number,
  table: CocaFrequencyTable,
): Promise<VocabularySnapshot> {
  const baseline = baselineWordSet(table, baselineRank)
  const [cards, revlogs, saved, readingCounts, judgments, test] = await Promise.all([
    getCardFronts(),
    readReviews(),
    readingPenaltyWords(table, baseline),
    readingRecognitionCounts(table),
    getSpotCheckJudgments(),
    readVocabTestLatest(),
  ])
  // Each step walks the whole table, and the page may be in use.
  const pause = createTimeSlicer()
  let snapshot = calibrateVocabulary({ cards, revlogs, cocaData: table, baselineRank })
  await pause()
  snapshot = applyReadingPenalty(snapshot, saved)
  await pause()
  snapshot = applyReadingRecognition(snapshot, readingCounts, saved, baseline)
  await pause()
  snapshot = applySpotCheckEvidence(snapshot, judgments)
  // A screen that still holds the estimate of an earlier test must not take the log back to it.
  if (test && test.estimateSize !== baselineRank) return snapshot
  detectAndWriteChanges(snapshot.wordStatuses, snapshot.totalKnown, table, cards, revlogs).catch(
    (error) => console.error('[vocabChangeLog] diff write failed:', error),
  )
  return snapshot
}
