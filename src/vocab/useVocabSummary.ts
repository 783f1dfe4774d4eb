import { useVocabCount } from './useVocabCount'
import { EMPTY_PROFILE, type VocabProfile, vocabProfileCache } from './vocabProfile'
import { readVocabTestLatest } from './vocabTestRecord'

type VocabSummary = Pick<VocabProfile, 'hasBaseline' | 'totalKnown'>

const { getFresh, getLatest, peek } = vocabProfileCache

/**
 * Null until the first value. While not enabled it returns only what is cached. A screen that still
 * starts is not `settled`: it gets the last count, if there is one, and the new one later.
 */
export function useVocabSummary(enabled: boolean, settled: boolean): VocabSummary | null {
  return useVocabCount(
    async () => {
      if (!enabled) return peek()
      // The home waits for this figure, so without a count it gets the test's estimate.
      return (settled ? getFresh() : getLatest()).catch(async (error) => {
        console.error('[vocabSummary] The vocabulary could not be computed:', error)
        const test = await readVocabTestLatest()
        const estimate = test && { hasBaseline: true, totalKnown: test.estimateSize }
        return peek() ?? estimate ?? EMPTY_PROFILE
      })
    },
    [enabled, settled],
    peek(),
  )
}
