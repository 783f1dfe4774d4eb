import { useLoaded } from '../../ui/useLoaded'
import { useBookstoreCoverage } from '../../vocab/coverage/useBookstoreCoverage'
import { fetchBookstoreCatalog, loadBookstoreFingerprints } from './catalogClient'
import type { CatalogBook } from './catalogFiles'

const NO_BOOKS: CatalogBook[] = []
const fetchCatalog = () => fetchBookstoreCatalog()

/** The catalog, loaded on mount and by `reload`, with how much of each book the user knows. */
export function useCatalog() {
  const { value: result, failed, retry } = useLoaded(fetchCatalog, 'bookstore')
  const { books = NO_BOOKS, difficultyMeta, version } = result?.catalog ?? {}
  const coverage = useBookstoreCoverage(
    books,
    difficultyMeta,
    version,
    async () => (await loadBookstoreFingerprints(difficultyMeta)).fingerprints.books,
  )
  const phase = failed ? 'error' : result ? 'ready' : 'loading'
  return { phase, result, books, coverage, reload: retry }
}
