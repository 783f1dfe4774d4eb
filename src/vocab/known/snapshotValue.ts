import Dexie from 'dexie'
import { type CocaFrequencyTable, loadCocaFrequency } from '../cocaFrequency'
import type { VocabTestRecord } from '../vocabTestRecord'
import { getCachedVocabularySnapshot, isSnapshotOutdated } from '../vocabularySnapshot'
import { createPrefetchValueCache, type PrefetchValueCache } from './prefetchValueCache'
import type { VocabularySnapshot } from './wordStatus'

const VOCAB_SUMMARY_COOLDOWN_MS = 30_000
const PREFETCH_SKIP_TTL_MS = 60_000

/** Caches what a screen derives from the snapshot for the latest test; `empty` without a test. */
export function createSnapshotValueCache<Value>(
  name: string,
  empty: Value,
  derive: (
    snapshot: VocabularySnapshot,
    test: VocabTestRecord,
    table: CocaFrequencyTable,
  ) => Value | Promise<Value>,
): PrefetchValueCache<Value> {
  return createPrefetchValueCache({
    name,
    cooldownMs: VOCAB_SUMMARY_COOLDOWN_MS,
    prefetchSkipTtlMs: PREFETCH_SKIP_TTL_MS,
    empty,
    isOutdated: isSnapshotOutdated,
    async compute(test) {
      // After a foreign promise a live query would no longer notice what is read.
      const table = await Dexie.Promise.resolve(loadCocaFrequency())
      const snapshot = await getCachedVocabularySnapshot(test.estimateSize, table)
      return { value: await derive(snapshot, test, table), snapshotRef: snapshot }
    },
  })
}
