import { useTodayKey } from '../../utils/time/useTodayKey'
import { useLiveStoreQuery } from '../useLiveStoreQuery'
import { useRestoreCount } from '../useRestoreCount'
import type { KeyedPrefetchCache } from './keyedPrefetchCache'

/** What the cache holds at once, then a fresh value whenever the data behind it or the day changes. */
export function useCachedLiveValue<Argument, Data>(
  cache: KeyedPrefetchCache<Argument, Data>,
  argument: Argument,
  enabled = true,
): Data | null {
  return useLiveStoreQuery<Data | null, Data | null>(
    async () => (enabled ? cache.getFresh(argument) : cache.peek(argument)),
    [cache.keyOf(argument), enabled, useTodayKey(), useRestoreCount()],
    cache.peek(argument),
  )
}
