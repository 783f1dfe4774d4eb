const PREFETCH_TTL_MS = 300_000
const PREFETCH_MAX_SLOTS = 4

interface Source<Argument, Data> {
  /** Names the cache in the log. */
  name: string
  keyOf: (argument: Argument) => string
  /** Differs as soon as what the data is made of has changed. */
  stampOf: (argument: Argument) => Promise<unknown>
  load: (argument: Argument) => Promise<Data>
  ttlMs?: number
  maxSlots?: number
}

export interface KeyedPrefetchCache<Argument, Data> {
  keyOf: (argument: Argument) => string
  /** What is kept, whatever its age. */
  peek: (argument: Argument) => Data | null
  getFresh: (argument: Argument) => Promise<Data>
  /** Loads ahead of use; never fails. */
  prefetch: (argument: Argument) => Promise<void>
  /** Forgets one entry, or all of them. */
  invalidate: (argument?: Argument) => void
}

const allCaches = new Set<{ invalidate: () => void }>()

/** For when everything may have changed, as after a restored backup. */
export function invalidateAllPrefetchCaches(): void {
  for (const cache of allCaches) cache.invalidate()
}

/** Keeps the results of slow queries, so that a screen has something to show at once. */
export function createKeyedPrefetchCache<Argument, Data>({
  name,
  keyOf,
  stampOf,
  load,
  ttlMs = PREFETCH_TTL_MS,
  maxSlots = PREFETCH_MAX_SLOTS,
}: Source<Argument, Data>): KeyedPrefetchCache<Argument, Data> {
  /** In the order of storing, the oldest first. */
  const entries = new Map<string, { data: Data; stamp: unknown; at: number }>()
  const loads = new Map<string, Promise<Data>>()

  async function getFresh(argument: Argument): Promise<Data> {
    const key = keyOf(argument)
    const stamp = await stampOf(argument)
    const entry = entries.get(key)
    if (entry && entry.stamp === stamp && Date.now() - entry.at < ttlMs) return entry.data
    return loads.get(key) ?? startLoad(argument, key, stamp)
  }

  function startLoad(argument: Argument, key: string, stamp: unknown): Promise<Data> {
    const loading = load(argument)
      .then((data) => {
        if (loads.get(key) === loading) keep(key, data, stamp)
        return data
      })
      .finally(() => {
        if (loads.get(key) === loading) loads.delete(key)
      })
    loads.set(key, loading)
    return loading
  }

  function keep(key: string, data: Data, stamp: unknown): void {
    entries.delete(key)
    entries.set(key, { data, stamp, at: Date.now() })
    if (entries.size > maxSlots) entries.delete(entries.keys().next().value!)
  }

  const cache: KeyedPrefetchCache<Argument, Data> = {
    keyOf,
    getFresh,
    peek: (argument) => entries.get(keyOf(argument))?.data ?? null,
    async prefetch(argument) {
      try {
        await getFresh(argument)
      } catch (error) {
        console.warn(`[${name}] 预热失败（忽略，页面会自行查询）`, error)
      }
    },
    invalidate(argument) {
      for (const kept of [entries, loads]) {
        if (argument === undefined) kept.clear()
        else kept.delete(keyOf(argument))
      }
    },
  }
  allCaches.add(cache)
  return cache
}
