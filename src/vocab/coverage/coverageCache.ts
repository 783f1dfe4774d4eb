import { readCachedJson, removeCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { roundTo } from '../numbers'

/** The catalogue's coverage as it was last computed, which spares the next visit the work. */
interface CoverageCache {
  key: string
  /** The vocabulary stamp that it was computed for. */
  stamp: string
  coverage: ReadonlyMap<string, number>
  savedAt: number
}

/** What the fingerprints were made with. */
export interface FingerprintBasis {
  analyzerVersion: number
  dictSha256: string
  cocaSha256: string
}

const STORAGE_KEY = 'bookstore_coverage_v1'

export function fingerprintMetaKey(meta: FingerprintBasis | null | undefined): string {
  return meta ? [meta.analyzerVersion, meta.dictSha256, meta.cocaSha256].join(':') : ''
}

export function coverageCacheKey(catalogVersion: number, metaKey: string, rank: number): string {
  return [1, catalogVersion, metaKey, Number.isFinite(rank) ? Math.round(rank) : 0].join('|')
}

/** Null when nothing usable is stored. */
export function readCoverageCache(): CoverageCache | null {
  const { key, stamp, coverage, savedAt } = Object(readCachedJson(STORAGE_KEY))
  if (typeof key !== 'string' || typeof stamp !== 'string' || Array.isArray(coverage)) return null
  const entries = Object.entries<number>(coverage ?? {}).filter(hasNumber)
  if (entries.length === 0) return null
  return { key, stamp, coverage: new Map(entries), savedAt: Number.isFinite(savedAt) ? savedAt : 0 }
}

export function saveCoverageCache(cache: CoverageCache): void {
  const entries = [...cache.coverage]
    .filter(hasNumber)
    .map(([id, value]) => [id, roundTo(value, 2)])
  writeCachedJson(STORAGE_KEY, { ...cache, coverage: Object.fromEntries(entries) })
}

export function dropCoverageCache(): void {
  removeCachedJson(STORAGE_KEY)
}

function hasNumber([, value]: [string, unknown]): boolean {
  return Number.isFinite(value)
}
