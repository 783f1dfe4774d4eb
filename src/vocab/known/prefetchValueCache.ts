import { onBackupRestored } from '../../db/restoreEvent'
import { singleFlight } from '../../utils/async'
import { readVocabTestLatest, type VocabTestRecord } from '../vocabTestRecord'

interface Source<Value> {
  /** Names the cache in the log. */
  name: string
  /** A value is not worked out again sooner. */
  cooldownMs: number
  /** Nor ahead of use. */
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
  let last: Result<Value> | undefined
  onBackupRestored(() => {
    last = undefined
  })
  const sharedWork = singleFlight(work, (_, testKey) => testKey)

  const isYoungerThan = (age: number) => last !== undefined && Date.now() - last.computedAt < age

  const isCoolingDown = () =>
    isYoungerThan(cooldownMs) && !(last?.snapshotRef && isOutdated?.(last.snapshotRef))

  async function getFresh(): Promise<Value> {
    const test = await readVocabTestLatest()
    const testKey = vocabTestKey(test)
    if (last?.testKey === testKey && (!test || isCoolingDown())) return last.value
    return sharedWork(test, testKey)
  }

  async function work(test: VocabTestRecord | null, testKey: string): Promise<Value> {
    const { value, snapshotRef } = test
      ? await compute(test)
      : { value: empty, snapshotRef: undefined }
    // The value object from before spares the screens a render.
    if (last?.testKey !== testKey || last.snapshotRef !== snapshotRef) {
      last = { value, testKey, snapshotRef, computedAt: Date.now() }
    }
    return last.value
  }

  return {
    getFresh,
    peek: () => last?.value ?? null,
    async prefetch() {
      try {
        if (isYoungerThan(prefetchSkipTtlMs) || !(await readVocabTestLatest())) return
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
