/*
 * Brings a catalogue's coverage up to date and hands each state to a callback. A stored result
 * with the right key is reported first, and the run ends there if its vocabulary stamp still
 * holds. Otherwise the fingerprint codes, the frequency table and the known words are fetched, the
 * books are estimated in batches, and the result is stored. Once the signal is aborted, nothing
 * more is reported.
 */
import { loadCocaFrequency } from '../cocaFrequency'
import { getCachedKnownWords, getVocabularyStamp } from '../vocabularySnapshot'
import { readCoverageCache, saveCoverageCache } from './coverageCache'
import { computeCoverageBatched } from './coverageEstimate'

export type CoverageStatus =
  | 'no-baseline'
  | 'loading'
  | 'partial'
  | 'ready'
  /** The fingerprints could not be fetched. */
  | 'load-failed'
  | 'unavailable'

export interface CatalogCoverage {
  status: CoverageStatus
  /** Percent by book id. */
  coverage: ReadonlyMap<string, number>
}

/** The `books` of a fingerprints file. */
export type FingerprintEntries = Record<string, { code?: unknown }>

interface CoverageRun {
  books: readonly { id: string }[]
  baselineSize: number
  cacheKey: string
  /** Changes with the catalogue's books and fingerprints. */
  catalogKey: string
  loadFingerprints: () => Promise<FingerprintEntries>
  report: (state: CatalogCoverage) => void
  signal: AbortSignal
}

export const NO_COVERAGE: ReadonlyMap<string, number> = new Map()

/**
 * Holds the codes of one catalogue; a load for another key replaces them.
 */
let fingerprintCodesCache: { key: string; codes: Map<string, string> } | undefined

/** Reports the stored coverage if it fits, and if the user's words have changed since, a new one. */
export async function runCatalogCoverage(run: CoverageRun): Promise<void> {
  const { books, baselineSize, cacheKey: key, signal } = run
  const report = (status: CoverageStatus, coverage = NO_COVERAGE) => {
    if (!signal.aborted) run.report({ status, coverage })
  }
  // A failed stamp becomes null, which matches no stored stamp, so the coverage is computed anew
  // but not saved.
  const stamp = await getVocabularyStamp(baselineSize).catch(() => null)
  const stored = readCoverageCache()
  const earlier = stored?.key === key ? stored : null
  report(earlier ? 'ready' : 'loading', earlier?.coverage)
  if (signal.aborted || earlier?.stamp === stamp) return

  const codes = await loadCodes(run).catch(() => null)
  // After an abort `report` is mute, so this status gets out only when the load failed.
  if (!codes || signal.aborted) return report('load-failed')
  try {
    const table = await loadCocaFrequency()
    const knownWords = await getCachedKnownWords(baselineSize, table)
    // Starting from the earlier values lets each book keep its old number until its batch is done.
    let shown = earlier?.coverage ?? NO_COVERAGE
    const coverage = await computeCoverageBatched(books, codes, knownWords, table, {
      onBatch(entries) {
        // The batch loop takes no signal; throwing from its callback is what stops it.
        signal.throwIfAborted()
        shown = new Map([...shown, ...entries])
        if (shown.size > 0) report(earlier ? 'ready' : 'partial', shown)
      },
    })
    if (coverage.size === 0) return report('unavailable')
    // Unlike `shown`, this map has no leftovers of books that no longer get a value.
    report('ready', coverage)
    if (stamp !== null) saveCoverageCache({ key, stamp, coverage, savedAt: Date.now() })
  } catch (error) {
    if (!signal.aborted) console.error('[bookstoreCoverage] Coverage failed:', error)
    report('unavailable')
  }
}

async function loadCodes({
  books,
  catalogKey,
  loadFingerprints,
}: CoverageRun): Promise<Map<string, string>> {
  if (fingerprintCodesCache?.key === catalogKey) return fingerprintCodesCache.codes
  // A rejection leaves the cache as it was, so a later run can try again.
  const entries = await loadFingerprints()
  const codes = new Map<string, string>()
  for (const { id } of books) {
    const code = entries[id]?.code
    if (typeof code === 'string') codes.set(id, code)
  }
  fingerprintCodesCache = { key: catalogKey, codes }
  return codes
}
