import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { createSnapshotValueCache } from './known/snapshotValue'
import { readVocabTestLatest } from './vocabTestRecord'

interface VocabSummary {
  /** Whether a vocabulary test has been taken. */
  hasBaseline: boolean
  totalKnown: number
}

const EMPTY_SUMMARY: VocabSummary = { hasBaseline: false, totalKnown: 0 }

const { getFresh, peek } = createSnapshotValueCache(EMPTY_SUMMARY, ({ totalKnown }) => ({
  hasBaseline: true,
  totalKnown,
}))

/** Null until the first value. While not enabled it returns only what is cached. */
export function useVocabSummary(enabled: boolean): VocabSummary | null {
  return useLiveStoreQuery(
    async () => {
      if (!enabled) return peek()
      // The home waits for this figure, so without a count it gets the test's estimate.
      return getFresh().catch(async (error) => {
        console.error('[vocabSummary] The vocabulary could not be computed:', error)
        const test = await readVocabTestLatest()
        return (
          peek() ?? (test ? { hasBaseline: true, totalKnown: test.estimateSize } : EMPTY_SUMMARY)
        )
      })
    },
    [enabled],
    peek(),
  )
}
