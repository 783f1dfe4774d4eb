import { useEffect, useState } from 'react'
import { useBookstoreCoverage } from '../../vocab/coverage/useBookstoreCoverage'
import {
  type CatalogLoadResult,
  fetchBookstoreCatalog,
  loadBookstoreFingerprints,
} from './catalogClient'
import type { CatalogBook } from './catalogFiles'

type CatalogLoad =
  { phase: 'loading' | 'error'; result?: undefined } | { phase: 'ready'; result: CatalogLoadResult }

const NO_BOOKS: CatalogBook[] = []

/** The catalog, loaded on mount and by `reload`, with how much of each book the user knows. */
export function useCatalog() {
  const [load, setLoad] = useState<CatalogLoad>({ phase: 'loading' })
  const isLoading = load.phase === 'loading'
  useEffect(() => {
    if (!isLoading) return
    fetchBookstoreCatalog().then(
      (result) => setLoad({ phase: 'ready', result }),
      () => setLoad({ phase: 'error' }),
    )
  }, [isLoading])

  const { books = NO_BOOKS, difficultyMeta, version } = load.result?.catalog ?? {}
  const coverage = useBookstoreCoverage(
    books,
    difficultyMeta,
    version,
    async () => (await loadBookstoreFingerprints(difficultyMeta)).fingerprints.books,
  )
  return { ...load, books, coverage, reload: () => setLoad({ phase: 'loading' }) }
}
