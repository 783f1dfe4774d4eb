import {
  addSpotCheckEvidence,
  appendSpotCheckHistory,
  getRecentCheckedLemmas,
  type SpotCheckEvidence,
} from '../../db/database'
import { createSerialQueue } from '../../utils/async'
import { loadCocaFrequency, rankOf } from '../cocaFrequency'
import { expireVocabularySnapshot, getCachedVocabularySnapshot } from '../vocabularySnapshot'
import {
  frequencyBand,
  type SpotCheckSample,
  sampleSpotCheckWords,
  wordsWithinKnownBand,
} from './spotCheckSampler'

/** One round of words, and the way of its answers into the database. */
export interface RunningRound {
  samples: SpotCheckSample[]
  beforeTotal: number
  /** Stores an answer in the background; one that fails is kept and goes along with the next write. */
  record: (sample: SpotCheckSample, known: boolean) => void
  /** Adds the round to the history and returns the new total. Fails while an answer is not stored. */
  settle: () => Promise<number>
}

export const SETTLEMENT_FAILED = '结算失败，请重试'

const RECENT_ROUNDS_EXCLUDED = 3

export async function startSpotCheckRound(
  baselineSize: number,
  count: number,
): Promise<RunningRound> {
  const table = await loadCocaFrequency()
  const [{ wordStatuses, totalKnown: beforeTotal }, excludeLemmas] = await Promise.all([
    getCachedVocabularySnapshot(baselineSize, table),
    getRecentCheckedLemmas(RECENT_ROUNDS_EXCLUDED),
  ])
  const basicLemmas = wordsWithinKnownBand(table, beforeTotal)
  const drawn = sampleSpotCheckWords({ wordStatuses, count, excludeLemmas, basicLemmas })

  const roundId = newSpotCheckId()
  const answers: SpotCheckEvidence[] = []
  let storedCount = 0
  const queueWrite = createSerialQueue()
  const storeAnswers = () =>
    queueWrite(async () => {
      // Copies, since the database writes its ids into the rows even when it then fails.
      const rows = answers.slice(storedCount).map((answer) => ({ ...answer }))
      await addSpotCheckEvidence(rows)
      storedCount += rows.length
    })

  return {
    samples: drawn.map((word) => ({ ...word, freqTier: frequencyBand(rankOf(word.lemma, table)) })),
    beforeTotal,
    record({ lemma, prevStatus }, known) {
      answers.push({ roundId, lemma, known, prevStatus, checkedAt: Date.now() })
      expireVocabularySnapshot()
      storeAnswers().catch((error) =>
        console.warn('[spotCheck] An answer is not stored yet:', error),
      )
    },
    async settle() {
      await storeAnswers().catch((cause) => {
        throw new Error(SETTLEMENT_FAILED, { cause })
      })
      const { totalKnown } = await getCachedVocabularySnapshot(baselineSize, table)
      const knownCount = answers.filter(({ known }) => known).length
      await appendSpotCheckHistory({
        roundId,
        date: Date.now(),
        count: answers.length,
        knownCount,
        passRate: knownCount / (answers.length || 1),
        impact: totalKnown - beforeTotal,
        checkedLemmas: answers.map(({ lemma }) => lemma),
      })
      return totalKnown
    },
  }
}

/** Pages outside a secure context have no `randomUUID`. */
function newSpotCheckId(): string {
  return crypto.randomUUID?.() ?? `sc-${Date.now()}-${Math.random().toString(36).slice(2, 10)}`
}
