import { dateKey } from '../../utils/time/days'
import { writeMleChangeBatch } from '../changeLog/vocabChangeLogWriter'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { wordsBetweenSizes } from '../rankedWords'
import type { TierSizeEstimate } from '../tiers/sizeEstimate'
import { AnswerLevel, countHits, groupAnswersByTier, type TierAnswers } from '../tiers/tierAnswers'
import type { TierIndex } from '../tiers/tierIndex'
import type { TierTestEstimate } from '../tiers/tierTestEngine'
import { storeVocabTest, type VocabTestRecord } from '../vocabTestRecord'
import { getCachedVocabularySnapshot } from '../vocabularySnapshot'

export interface VocabTestOutcome {
  estimateSize: number
  ci95: [number, number]
  /** All answers, then those of the levels 1, 2 and 3; with the pseudowords. */
  levelDistribution: number[]
  pseudowordHits: number
  pseudowordPresented: number
}

export interface FinishedTest {
  result: VocabTestOutcome
  tierResult: TierSizeEstimate
  /** The known words under the new estimate; null when they could not be counted. */
  totalKnown: number | null
  isSaved: boolean
}

/** Stores a test and logs how it moved the baseline. Never fails: the user still gets the result. */
export async function finishTest(
  estimate: TierTestEstimate,
  answers: TierAnswers,
  index: TierIndex,
  table: CocaFrequencyTable,
): Promise<FinishedTest> {
  const record = recordOf(estimate, answers, index)
  const { estimateSize, levelDistribution } = record
  const { raw: tierResult, ci95, pseudowordHits, pseudowordPresented } = estimate
  const result = { estimateSize, ci95, levelDistribution, pseudowordHits, pseudowordPresented }
  let previousSize: number
  try {
    previousSize = (await storeVocabTest(record))?.estimateSize ?? 0
  } catch (error) {
    // No snapshot either: its diff would move the change log to a baseline that was never stored.
    console.error('[vocabTest] The result could not be stored:', error)
    return { result, tierResult, totalKnown: null, isSaved: false }
  }

  const total = getCachedVocabularySnapshot(estimateSize, table).then(
    ({ totalKnown }) => totalKnown,
    (error) => {
      console.error('[vocabTest] The known words could not be counted:', error)
      return null
    },
  )
  // Queued before the snapshot is ready, and so before the diff that it starts.
  if (previousSize !== estimateSize) {
    const words = wordsBetweenSizes(table, previousSize, estimateSize)
    writeMleChangeBatch(previousSize, estimateSize, words, total).catch((error) =>
      console.error('[vocabChangeLog] MLE write failed:', error),
    )
  }
  return { result, tierResult, totalKnown: await total, isSaved: true }
}

function recordOf(
  { estimateSize, ci95, pseudowordHits, pseudowordPresented, raw }: TierTestEstimate,
  answers: TierAnswers,
  index: TierIndex,
): VocabTestRecord {
  const { boundaryTier, boundaryProgress, tierRates, tierCounts, tierTested } = raw
  const countLevel = (level: number) => [...answers.values()].filter((l) => l === level).length
  const testedAt = Date.now()
  return {
    date: dateKey(testedAt),
    testedAt,
    estimateSize: Math.round(estimateSize),
    confidence95: ci95,
    totalTested: answers.size,
    correctCount: countLevel(AnswerLevel.Known),
    pseudowordHits,
    pseudowordRatio: pseudowordHits / (pseudowordPresented || 1),
    levelDistribution: [answers.size, ...Object.values(AnswerLevel).map(countLevel)],
    boundaryTier,
    boundaryProgress,
    tierRates,
    tierCounts,
    tierTested,
    binaryHits: groupAnswersByTier(index, answers).map(countHits),
    sampledWords: [...answers].flatMap(([word, level]) => {
      const entry = index.byWord.get(word)
      return entry ? [{ word, tier: entry.tier, level }] : []
    }),
  }
}
