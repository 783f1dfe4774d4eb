/*
 * Works out how much of each listed book the user knows, in three stages that each wait for the
 * one before. First comes the vocabulary estimate, then a context with the frequency table and the
 * known words, and from these a map of coverage by book id. The context is loaded once and reused
 * as the list grows, so only the map is computed again.
 */
import { useEffect, useMemo, useState } from 'react'
import { type CocaFrequencyTable, loadCocaFrequency } from '../../vocab/cocaFrequency'
import { type CoverageWork, coverageForBook } from '../../vocab/coverage/coverageEstimate'
import { loadVocabEstimate, peekVocabEstimate } from '../../vocab/vocabTestRecord'
import { getCachedKnownWords } from '../../vocab/vocabularySnapshot'
import type { SharedBook } from './sharedBookTypes'

interface SharedCoverageContext {
  table: CocaFrequencyTable
  known: ReadonlySet<string>
  work: CoverageWork
}

/** How much of each shared book the user knows. `hasBaseline` is null until that is known. */
export function useSharedCoverage(books: SharedBook[], isListReady: boolean) {
  const [estimate, setEstimate] = useState(peekVocabEstimate)
  useEffect(() => {
    if (isListReady) loadVocabEstimate().then(setEstimate)
  }, [isListReady])

  const [context, setContext] = useState<SharedCoverageContext>()
  useEffect(() => {
    // Nothing is loaded without an estimate or without books to apply it to.
    if (context || !estimate || books.length === 0) return
    // After a failure the context stays undefined and the map empty; a change of the books or the
    // estimate tries again.
    loadContext(estimate).then(setContext, (error) => {
      console.warn('[sharedBooks] Books are listed without coverage:', error)
    })
  }, [context, estimate, books])

  const coverageById = useMemo(() => sharedCoverageOf(context, books), [context, books])
  // Undefined means the estimate has not been read yet, null that there is none: undefined gives
  // null, null gives false, and 3000 gives true.
  return { coverageById, hasBaseline: estimate === undefined ? null : estimate !== null }
}

async function loadContext(estimate: number): Promise<SharedCoverageContext> {
  const table = await loadCocaFrequency()
  return { table, known: await getCachedKnownWords(estimate, table), work: {} }
}

/** Leaves out books whose fingerprint is damaged, over-long or made with another word list. */
function sharedCoverageOf(context: SharedCoverageContext | undefined, books: SharedBook[]) {
  const coverageById = new Map<string, number>()
  if (!context) return coverageById
  const codes = new Map(books.map(({ id, fingerprint }) => [id, fingerprint]))
  for (const book of books) {
    const coverage = coverageForBook(book, codes, context.known, context.table, context.work)
    if (coverage !== null) coverageById.set(book.id, coverage)
  }
  return coverageById
}
