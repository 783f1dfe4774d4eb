import { useDeferredValue, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { computeBookDifficulty } from '../../vocab/book/bookDifficulty'
import { baseBookAnalysis, fullBookAnalysis } from '../../vocab/bookAnalysisCache'
import {
  type CocaFrequencyTable,
  getCocaFrequency,
  loadCocaFrequency,
} from '../../vocab/cocaFrequency'
import { loadVocabEstimate, peekVocabEstimate } from '../../vocab/vocabTestRecord'
import { getCachedKnownWords, peekCachedKnownWords } from '../../vocab/vocabularySnapshot'
import {
  ANALYSIS_ERRORS,
  type AnalysisError,
  ensureBookAnalysis,
  isAnalysisUsable,
} from './analysisUpkeep'
import type { BookDetailData } from './bookDetailCache'

const ANALYSIS_TIMEOUT_MS = 30_000
const WIDE_WINDOW_PX = 900
/** What the reader's own page counts come to, in the middle of many books. */
const WORDS_PER_PAGE = { narrow: 150, wide: 250 }

/** How hard a book is for this user; starts the analysis when none is stored. */
export function useBookReport({ book, analysis: stored, progress }: BookDetailData) {
  // An error stays until the user retries, even when a late run succeeds.
  const [error, setError] = useState<AnalysisError>()
  const [foundNoWords, setFoundNoWords] = useState(false)
  const [table, setTable] = useState(getCocaFrequency)
  const analysis = book && isAnalysisUsable(stored, book) ? stored : undefined
  const isWordless = foundNoWords || analysis?.uniqueLemmaCount === 0
  const known = useKnownWords(table, error !== 'knownWords')
  const knownWords = known === 'failed' ? undefined : known
  if (known === 'failed' && !error) setError('knownWords')

  useEffect(() => {
    if (!table && !error) loadCocaFrequency().then(setTable, () => setError('empty'))
  }, [table, error])

  const needsAnalysis = book !== undefined && !book.fileDropped && !analysis && !isWordless
  const analyse = useEffectEvent(async () => book && ensureBookAnalysis(book))
  useEffect(() => {
    if (!needsAnalysis || error) return
    const timer = setTimeout(() => setError('timeout'), ANALYSIS_TIMEOUT_MS)
    analyse().then((outcome) => {
      if (outcome === 'wordless') setFoundNoWords(true)
      else if (outcome) setError(outcome)
    })
    return () => clearTimeout(timer)
  }, [needsAnalysis, error])

  // Deferred, so that React can pause between the figures of a new analysis and the cards that show them.
  const counted = useDeferredValue(isWordless ? undefined : analysis)
  const figures = useMemo(() => {
    if (!counted || !table) return undefined
    const difficulty = computeBookDifficulty(counted.lemmaFreq, table)
    return {
      frequency: baseBookAnalysis(counted, table),
      difficulty: difficulty.totalTokens > 0 ? difficulty : undefined,
    }
  }, [counted, table])

  const pages = progress?.bookTotalPages || estimatePages(counted?.totalTokens ?? 0)
  const coverage = useMemo(
    () => counted && table && knownWords && fullBookAnalysis(counted, knownWords, table, pages),
    [counted, table, knownWords, pages],
  )

  const hasReport = figures !== undefined && knownWords !== undefined
  return {
    analysis: counted,
    ...figures,
    /** Missing without a vocabulary test. */
    coverage: coverage ?? undefined,
    /** The book has no English words, so it gets no report. */
    isWordless,
    /** There is nothing more to wait for: a book without file and analysis gets no report. */
    ready: hasReport || isWordless || (book?.fileDropped === true && !analysis),
    error: error && ANALYSIS_ERRORS[error],
    retry: () => setError(undefined),
  }
}

/** For a book that was never opened. */
function estimatePages(words: number): number {
  return words / WORDS_PER_PAGE[innerWidth < WIDE_WINDOW_PX ? 'narrow' : 'wide']
}

/** Null without a vocabulary test, undefined while loading. After a failure, `enabled` tries again. */
function useKnownWords(
  table: CocaFrequencyTable | null,
  enabled: boolean,
): Set<string> | 'failed' | null | undefined {
  const estimate = useLiveStoreQuery(loadVocabEstimate, [], peekVocabEstimate())
  // Once only: each peek copies the set, and a new set has the coverage computed again.
  const [peeked] = useState(peekCachedKnownWords)
  const known = useLiveStoreQuery(
    async () => {
      if (!enabled || !table || typeof estimate !== 'number') return undefined
      return getCachedKnownWords(estimate, table).catch((error) => {
        console.error('[useKnownWords]', error)
        return 'failed' as const
      })
    },
    [estimate, table, enabled],
    peeked?.baselineRank === estimate ? peeked?.knownWords : undefined,
  )
  return estimate === null ? null : known
}
