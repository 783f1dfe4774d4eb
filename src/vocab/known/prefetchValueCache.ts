import { createDatabaseCache } from '../../db/databaseCache'
import { singleFlight } from '../../utils/async'
import { readVocabTestLatest, type VocabTestRecord } from '../vocabTestRecord'

interface Source<Value> {
  /** Names the cache in the log. */
  name: string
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
  /** The last value, whatever its age. */
  peek: () => Value | null
  /** Works the value out ahead of use; never fails. */
  prefetch: () => Promise<void>
}

/** Keeps one value that is derived from the latest vocabulary test. */
export function createPrefetchValueCache<Value>({
  name,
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

  const isCoolingDown = ({ computedAt, snapshotRef }: Result<Value>) =>
    Date.now() - computedAt < cooldownMs && !(snapshotRef && isOutdated?.(snapshotRef))

  async function getFresh(): Promise<Value> {
    const test = await readVocabTestLatest()
    const testKey = vocabTestKey(test)
    const { last, sharedWork } = cache.contents
    if (last?.testKey === testKey && (!test || isCoolingDown(last))) return last.value
    return sharedWork(test, testKey)
  }

  async function work(test: VocabTestRecord | null, testKey: string): Promise<Value> {
    const { contents } = cache
    const { value, snapshotRef } = test
      ? await compute(test)
      : { value: empty, snapshotRef: undefined }
    // The value object from before spares the screens a render.
    if (contents.last?.testKey !== testKey || contents.last.snapshotRef !== snapshotRef) {
      contents.last = { value, testKey, snapshotRef, computedAt: Date.now() }
    }
    return contents.last.value
  }

  return {
    getFresh,
    peek: () => cache.contents.last?.value ?? null,
    async prefetch() {
      try {
        const { last } = cache.contents
        if (last && Date.now() - last.computedAt < prefetchSkipTtlMs) return
        if (!(await readVocabTestLatest())) return
        await getFresh()
      } catch (error) {
        console.warn(`[${name}] 预热失败（忽略，入口卡会自行查询）`, error)
      }
    },
  }
}

function vocabTestKey(test: VocabTestRecord | null): string {
  return test ? `${test.date}:${test.estimateSize}` : 'none'
}
