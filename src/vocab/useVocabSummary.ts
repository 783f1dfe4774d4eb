import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { createSnapshotValueCache } from './known/snapshotValue'

export interface VocabSummary {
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
  ({ totalKnown }, { estimateSize, date }) => ({
    hasBaseline: true,
    totalKnown,
    mleBaseline: estimateSize,
    mleTestDate: date,
  }),
)

/** Null until the first value. While not enabled it answers only from the cache. */
export function useVocabSummary(enabled: boolean): VocabSummary | null {
  const { getFresh, peek } = vocabSummaryCache
  return useLiveStoreQuery(
    async () => {
      if (!enabled) return peek()
      // One missing figure is no reason to take the whole home down.
      return getFresh().catch((error) => {
        console.error('[vocabSummary] The vocabulary could not be computed:', error)
        return peek()
      })
    },
    [enabled],
    peek(),
  )
}
