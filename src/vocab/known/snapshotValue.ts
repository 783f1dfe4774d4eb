import Dexie from 'dexie'
import { createDatabaseCache } from '../../db/databaseCache'
import { singleFlight } from '../../utils/async'
import { type CocaFrequencyTable, loadCocaFrequency } from '../cocaFrequency'
import { readVocabTestLatest, type VocabTestRecord } from '../vocabTestRecord'
import { getCachedVocabularySnapshot, isSnapshotOutdated } from '../vocabularySnapshot'
import type { VocabularySnapshot } from './wordStatus'

interface Result<Value> {
  value: Value
  testKey: string
  /** What the value was derived from; missing without a test. */
  snapshot?: VocabularySnapshot
  computedAt: number
}

interface SnapshotValueCache<Value> {
  getFresh: () => Promise<Value>
  /** The last value, whatever its age. */
  peek: () => Value | null
}

/** Minimum age at which a value is worked out again. */
const COOLDOWN_MS = 30_000

/** Caches what a screen derives from the snapshot for the latest test; `empty` without a test. */
export function createSnapshotValueCache<Value>(
  empty: Value,
  derive: (
    snapshot: VocabularySnapshot,
    test: VocabTestRecord,
    table: CocaFrequencyTable,
  ) => Value | Promise<Value>,
): SnapshotValueCache<Value> {
  const cache = createDatabaseCache(() => ({
    last: undefined as Result<Value> | undefined,
    sharedWork: singleFlight(work, (_, testKey) => testKey),
  }))

  async function getFresh(): Promise<Value> {
    const test = await readVocabTestLatest()
    const testKey = test ? `${test.date}:${test.estimateSize}` : 'none'
    const { last, sharedWork } = cache.contents
    if (last?.testKey === testKey && (!test || isCoolingDown(last))) return last.value
    return sharedWork(test, testKey)
  }

  async function work(test: VocabTestRecord | null, testKey: string): Promise<Value> {
    const { contents } = cache
    if (!test) {
      contents.last = { value: empty, testKey, computedAt: Date.now() }
      return empty
    }
    // After a foreign promise a live query would no longer notice what is read.
    const table = await Dexie.Promise.resolve(loadCocaFrequency())
    const snapshot = await getCachedVocabularySnapshot(test.estimateSize, table)
    const { last } = contents
    // The same value object spares the screens a render.
    if (last?.testKey === testKey && last.snapshot === snapshot) return last.value
    const value = await derive(snapshot, test, table)
    contents.last = { value, testKey, snapshot, computedAt: Date.now() }
    return value
  }

  return { getFresh, peek: () => cache.contents.last?.value ?? null }
}

/** A snapshot that is outdated ends the cooldown, so that no screen lags behind another. */
function isCoolingDown({ computedAt, snapshot }: Result<unknown>): boolean {
  return Date.now() - computedAt < COOLDOWN_MS && !(snapshot && isSnapshotOutdated(snapshot))
}
