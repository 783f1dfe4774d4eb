import { createDatabaseCache } from '../../db/databaseCache'

const PREFETCH_TTL_MS = 300_000
const PREFETCH_MAX_SLOTS = 4

interface Source<Argument, Data> {
  /** Names the cache in the log. */
  name: string
  keyOf: (argument: Argument) => string
  /** Differs as soon as what the data is made of has changed; without it only age counts. */
  stampOf?: (argument: Argument) => Promise<unknown>
  load: (argument: Argument) => Promise<Data>
  ttlMs?: number
  maxSlots?: number
}

type Entries<Data> = Map<string, { data: Data; stamp: unknown; at: number }>

export interface KeyedPrefetchCache<Argument, Data> {
  keyOf: (argument: Argument) => string
  /** What is kept, whatever its age. */
  peek: (argument: Argument) => Data | null
  getFresh: (argument: Argument) => Promise<Data>
  /** Loads ahead of use; never fails. */
  prefetch: (argument: Argument) => Promise<void>
  /** Keeps data that was read elsewhere; a load that still runs for it is dropped. */
  put: (argument: Argument, data: Data) => void
  /** Forgets one entry, or all of them. */
  invalidate: (argument?: Argument) => void
}

const PREFETCH_CACHE_REGISTRY = new Set<{ invalidate: () => void }>()

/**
 * Empties every cache. After a restored backup they do so by themselves.
 * @public
 */
export function invalidateAllPrefetchCaches(): void {
  for (const cache of PREFETCH_CACHE_REGISTRY) cache.invalidate()
}

/** Keeps the results of slow queries, so that a screen has something to show at once. */
export function createKeyedPrefetchCache<Argument, Data>({
  name,
  keyOf,
  stampOf = async () => undefined,
  load,
  ttlMs = PREFETCH_TTL_MS,
  maxSlots = PREFETCH_MAX_SLOTS,
}: Source<Argument, Data>): KeyedPrefetchCache<Argument, Data> {
  const cache = createDatabaseCache(() => ({
    /** In the order of storing, the oldest first. */
    entries: new Map() as Entries<Data>,
    loads: new Map<string, { data: Promise<Data>; stamp: unknown }>(),
  }))

  async function getFresh(argument: Argument): Promise<Data> {
    const key = keyOf(argument)
    const stamp = await stampOf(argument)
    const { entries, loads } = cache.contents
    const entry = entries.get(key)
    if (entry && entry.stamp === stamp && Date.now() - entry.at < ttlMs) return entry.data
    const running = loads.get(key)
    // One that began before the last change would bring the older data.
    return running && running.stamp === stamp ? running.data : startLoad(argument, key, stamp)
  }

  function startLoad(argument: Argument, key: string, stamp: unknown): Promise<Data> {
    const { entries, loads } = cache.contents
    const data = load(argument)
      .then((loaded) => {
        if (loads.get(key)?.data === data) keep(entries, key, loaded, stamp)
        return loaded
      })
      .finally(() => {
        if (loads.get(key)?.data === data) loads.delete(key)
      })
    loads.set(key, { data, stamp })
    return data
  }

  function keep(entries: Entries<Data>, key: string, data: Data, stamp?: unknown): void {
    entries.delete(key)
    entries.set(key, { data, stamp, at: Date.now() })
    if (entries.size > maxSlots) entries.delete(entries.keys().next().value!)
  }

  const prefetchCache: KeyedPrefetchCache<Argument, Data> = {
    keyOf,
    getFresh,
    peek: (argument) => cache.contents.entries.get(keyOf(argument))?.data ?? null,
    async prefetch(argument) {
      try {
        await getFresh(argument)
      } catch (error) {
        console.warn(`[${name}] 预热失败（忽略，页面会自行查询）`, error)
      }
    },
    put(argument, data) {
      const key = keyOf(argument)
      const { entries, loads } = cache.contents
      loads.delete(key)
      keep(entries, key, data)
    },
    invalidate(argument) {
      if (argument === undefined) return cache.clear()
      for (const kept of Object.values(cache.contents)) kept.delete(keyOf(argument))
    },
  }
  PREFETCH_CACHE_REGISTRY.add(prefetchCache)
  return prefetchCache
}
