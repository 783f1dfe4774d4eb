import { createDatabaseCache } from '../../db/databaseCache'
import { onBackupRestored } from '../../db/restoreEvent'
import { singleFlight } from '../../utils/async'
import { readCachedJson, removeCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { readVocabTestLatest, type VocabTestRecord } from '../vocabTestRecord'

interface Source<Value extends object> {
  /** Names the cache in the log. */
  name: string
  /** Where the value is kept for the next start of the app. JSON must be able to hold it. */
  storageKey: string
  /** Minimum age at which a value is worked out again. */
  cooldownMs: number
  /** The same for working it out ahead of use. */
  prefetchSkipTtlMs: number
  /** The value while no vocabulary test has been taken. */
  empty: Value
  /** `snapshotRef` is the object that the value was derived from. */
  compute: (test: VocabTestRecord) => Promise<{ value: Value; snapshotRef: object }>
  /** True ends the cooldown early, so that no screen lags behind what another has shown. */
  isOutdated?: (snapshotRef: object) => boolean
}

interface Result<Value> {
  value: Value
  testKey: string
  snapshotRef?: object
  computedAt: number
}

export interface PrefetchValueCache<Value> {
  getFresh: () => Promise<Value>
  /** The last value for the latest test, even one from before the app's start; else a fresh one. */
  getLatest: () => Promise<Value>
  /** The last value, whatever its age. */
  peek: () => Value | null
  /** Works the value out ahead of use; never fails. */
  prefetch: () => Promise<void>
}

/** Keeps one value that is derived from the latest vocabulary test. */
export function createPrefetchValueCache<Value extends object>({
  name,
  storageKey,
  cooldownMs,
  prefetchSkipTtlMs,
  empty,
  compute,
  isOutdated,
}: Source<Value>): PrefetchValueCache<Value> {
  const cache = createDatabaseCache(() => ({
    last: undefined as Result<Value> | undefined,
    sharedWork: singleFlight(work, (_, testKey) => testKey),
  }))

  onBackupRestored(() => removeCachedJson(storageKey))

  const isCoolingDown = (last: Result<Value>) =>
    ageOf(last) < cooldownMs && !(last.snapshotRef && isOutdated?.(last.snapshotRef))

  async function getFresh(): Promise<Value> {
    const test = await readVocabTestLatest()
    const testKey = vocabTestKey(test)
    const { last, sharedWork } = cache.contents
    if (last?.testKey === testKey && (!test || isCoolingDown(last))) return last.value
    return sharedWork(test, testKey)
  }

  async function getLatest(): Promise<Value> {
    const test = await readVocabTestLatest()
    const testKey = vocabTestKey(test)
    const { contents } = cache
    if (!contents.last) {
      const stored = Object(readCachedJson(storageKey))
      // A former version of the app may have stored fewer fields.
      const isWhole = Object.keys(empty).every((field) => field in Object(stored.value))
      if (isWhole && stored.testKey === testKey) contents.last = { ...stored, computedAt: 0 }
    }
    const { last, sharedWork } = contents
    return last?.testKey === testKey ? last.value : sharedWork(test, testKey)
  }

  async function work(test: VocabTestRecord | null, testKey: string): Promise<Value> {
    const { contents } = cache
    const { value, snapshotRef } = test
      ? await compute(test)
      : { value: empty, snapshotRef: undefined }
    // The value object from before spares the screens a render.
    if (contents.last?.testKey !== testKey || contents.last.snapshotRef !== snapshotRef) {
      contents.last = { value, testKey, snapshotRef, computedAt: Date.now() }
      // A restore that came meanwhile has replaced what was counted here.
      if (contents === cache.contents) writeCachedJson(storageKey, { value, testKey })
    }
    return contents.last.value
  }

  return {
    getFresh,
    getLatest,
    peek: () => cache.contents.last?.value ?? null,
    async prefetch() {
      try {
        const { last } = cache.contents
        if (last && ageOf(last) < prefetchSkipTtlMs) return
        if (await readVocabTestLatest()) await getFresh()
      } catch (error) {
        console.warn(`[${name}] 预热失败（忽略，入口卡会自行查询）`, error)
      }
    },
  }
}

/** Either way: a clock set back must not keep the value until it has caught up. */
function ageOf({ computedAt }: { computedAt: number }): number {
  return Math.abs(Date.now() - computedAt)
}

function vocabTestKey(test: VocabTestRecord | null): string {
  return test ? `${test.date}:${test.estimateSize}` : 'none'
}
