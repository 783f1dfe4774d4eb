import { useEffect, useState } from 'react'
import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { COOLDOWN_MS } from './vocabProfile'

/**
 * Follows a query of the count of known words. Until the cooldown ends it gets the last count, whatever
 * was studied since, and nothing would make it ask again: so it does that by itself.
 */
export function useVocabCount<Result, Initial>(
  query: () => Promise<Result>,
  dependencies: unknown[],
  initial: Initial,
): Result | Initial {
  const [round, setRound] = useState(0)
  const count = useLiveStoreQuery(query, [...dependencies, round], initial)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new count has a cooldown of its own
  useEffect(() => {
    const timer = setTimeout(() => setRound((last) => last + 1), COOLDOWN_MS)
    return () => clearTimeout(timer)
  }, [count])
  return count
}
