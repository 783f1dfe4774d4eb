import { bandOfCoverage, COVERAGE_BAND_ORDER } from '../../vocab/coverage/coverageBands'
import type { CatalogBook } from './catalogFiles'

export type BookstoreSort = 'fit' | 'length' | 'title'

/** Percent by book id. */
type Coverage = ReadonlyMap<string, number>

const NO_BAND_ORDER = 9
const DISCOVER_PICK_COUNT = 6

const english = new Intl.Collator('en')

/** By fit, the right level comes first and books without a band last; within a band, the shortest. */
export function sortByFit(
  books: readonly CatalogBook[],
  coverage: Coverage,
  sort: BookstoreSort,
): CatalogBook[] {
  if (sort === 'title') return books.toSorted(compareByTitle)
  if (sort === 'length') return books.toSorted(compareByLength)
  const fitOf = ({ id }: CatalogBook) => fitOrderOfCoverage(coverage.get(id))
  return books.toSorted((a, b) => fitOf(a) - fitOf(b) || compareByLength(a, b))
}

/** The best-fitting book of each category, then the others by fit. */
export function pickDiscoverBooks(
  books: readonly CatalogBook[],
  coverage: Coverage,
  count = DISCOVER_PICK_COUNT,
): CatalogBook[] {
  const sorted = sortByFit(books, coverage, 'fit')
  const seen = new Set<string>()
  const leaders = sorted.filter(({ category }) => !seen.has(category) && seen.add(category))
  return [...new Set([...leaders, ...sorted])].slice(0, Math.max(0, count))
}

function fitOrderOfCoverage(coverage: number | undefined): number {
  const band = bandOfCoverage(coverage)
  return band ? COVERAGE_BAND_ORDER.indexOf(band.id) : NO_BAND_ORDER
}

function compareByTitle(a: CatalogBook, b: CatalogBook): number {
  return english.compare(a.title, b.title) || english.compare(a.id, b.id)
}

function compareByLength(a: CatalogBook, b: CatalogBook): number {
  return a.wordCount - b.wordCount || compareByTitle(a, b)
}
