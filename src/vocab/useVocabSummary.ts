import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { createSnapshotValueCache } from './known/snapshotValue'
import { readVocabTestLatest, type VocabTestRecord } from './vocabTestRecord'

interface VocabSummary {
  /** Whether a vocabulary test has been taken. */
  hasBaseline: boolean
  totalKnown: number
  /** The latest test's estimate. */
  mleBaseline: number | null
  mleTestDate: string | null
}

const EMPTY_SUMMARY: VocabSummary = {
  hasBaseline: false,
  totalKnown: 0,
  mleBaseline: null,
  mleTestDate: null,
}

const vocabSummaryCache = createSnapshotValueCache<VocabSummary>(
  'prefetchVocabSummary',
  EMPTY_SUMMARY,
  ({ totalKnown }, test) => summaryOf(test, totalKnown),
)

/** Null until the first value. While not enabled it returns only what is cached. */
export function useVocabSummary(enabled: boolean): VocabSummary | null {
  const { getFresh, peek } = vocabSummaryCache
  return useLiveStoreQuery(
    async () => {
      if (!enabled) return peek()
      // The home waits for this figure, so without a count it gets the test's estimate.
      return getFresh().catch(async (error) => {
        console.error('[vocabSummary] The vocabulary could not be computed:', error)
        const test = await readVocabTestLatest()
        return peek() ?? (test ? summaryOf(test, test.estimateSize) : EMPTY_SUMMARY)
      })
    },
    [enabled],
    peek(),
  )
}

function summaryOf({ estimateSize, date }: VocabTestRecord, totalKnown: number): VocabSummary {
  return { hasBaseline: true, totalKnown, mleBaseline: estimateSize, mleTestDate: date }
}
