import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { onBackupRestored } from '../../db/restoreEvent'
import { loadVocabEstimate, peekVocabEstimate } from '../vocabTestRecord'
import {
  type CatalogCoverage,
  type CoverageStatus,
  type FingerprintEntries,
  NO_COVERAGE,
  runCatalogCoverage,
} from './catalogCoverage'
import {
  coverageCacheKey,
  type FingerprintBasis,
  fingerprintMetaKey,
  readCoverageCache,
} from './coverageCache'

export interface BookstoreCoverage {
  /** Without a vocabulary test there is no coverage. */
  hasBaseline: boolean
  baselineSize: number | null
  /** False while it is not yet known whether there is a baseline. */
  baselineChecked: boolean
  status: CoverageStatus
  /** Percent by book id. */
  coverageById: ReadonlyMap<string, number>
  /** Books that are sorted by coverage now won't jump around. */
  sortKeyReady: boolean
  /** Reads the estimate again; `revalidate` also checks the coverage when it is unchanged. */
  refreshBaseline: (options?: { revalidate?: boolean }) => Promise<void>
}

/** How much of each catalogue book the user knows. `loadFingerprints` is called only when needed. */
export function useBookstoreCoverage(
  books: readonly { id: string }[],
  meta: FingerprintBasis | null | undefined,
  catalogVersion: number | undefined,
  loadFingerprints: () => Promise<FingerprintEntries>,
): BookstoreCoverage {
  const [baselineSize, setBaselineSize] = useState(peekVocabEstimate)
  const [revalidations, setRevalidations] = useState(0)
  const refreshBaseline = useCallback(async ({ revalidate = false } = {}) => {
    setBaselineSize(await loadVocabEstimate())
    if (revalidate) setRevalidations((count) => count + 1)
  }, [])
  useEffect(() => {
    refreshBaseline()
    return onBackupRestored(() => void refreshBaseline({ revalidate: true }))
  }, [refreshBaseline])

  const metaKey = fingerprintMetaKey(meta)
  const catalogKey = [catalogVersion ?? 0, metaKey, ...books.map(({ id }) => id)].join('|')
  const cacheKey =
    baselineSize && books.length > 0
      ? coverageCacheKey(catalogVersion ?? 0, metaKey, baselineSize)
      : null
  const stored = useMemo(() => {
    const cache = cacheKey ? readCoverageCache() : null
    return cache?.key === cacheKey ? cache.coverage : undefined
  }, [cacheKey])

  const [reported, setReported] = useState<CatalogCoverage & { cacheKey: string }>()
  const startRun = useEffectEvent((signal: AbortSignal) => {
    if (!baselineSize || !cacheKey) return
    const report = (state: CatalogCoverage) => setReported({ ...state, cacheKey })
    const inputs = { books, baselineSize, cacheKey, catalogKey }
    runCatalogCoverage({ ...inputs, loadFingerprints, report, signal })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys stand for all inputs of a run
  useEffect(() => {
    const run = new AbortController()
    startRun(run.signal)
    return () => run.abort()
  }, [cacheKey, catalogKey, revalidations])

  const current = reported?.cacheKey === cacheKey ? reported : undefined
  const status = baselineSize ? (current?.status ?? 'loading') : 'no-baseline'
  return {
    hasBaseline: Boolean(baselineSize),
    baselineSize: baselineSize ?? null,
    baselineChecked: baselineSize !== undefined,
    status,
    coverageById: current?.coverage.size ? current.coverage : (stored ?? NO_COVERAGE),
    sortKeyReady: status === 'ready' || stored !== undefined,
    refreshBaseline,
  }
}
