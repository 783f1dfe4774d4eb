/*
 * Ranks catalog books against a typed query. A MiniSearch index proposes candidates by their
 * position in the array; a guard then drops some of them and a second scoring orders the rest. The
 * index is built on the first real query and kept for that array.
 */
import MiniSearch from 'minisearch'
import { editTolerance } from '../../utils/text/editDistance'
import { foldAlnum, foldCollapse, foldedQueryTerm, queryTerms } from '../../utils/text/foldText'
import { bookSearchScore, fuzzyTermGuard } from '../../utils/text/searchScore'
import type { CatalogBook } from './catalogFiles'

/** `id` is the book's position in the catalog. */
type CatalogSearchIndex = MiniSearch<{ id: number; title: string; author: string }>

/**
 * Keyed by the array itself: a new array gets a new index, while one changed in place would keep
 * stale positions.
 */
const indexes = new WeakMap<readonly CatalogBook[], CatalogSearchIndex>()

/** The books whose title and author match, best first; forgives typos and unfinished words. */
export function searchCatalog(books: readonly CatalogBook[], query: string): CatalogBook[] {
  if (!foldCollapse(query)) return [...books]
  const terms = queryTerms(query)
  // Unlike a blank query, which lists everything, one that leaves no terms finds nothing.
  if (terms.length === 0) return []
  const typed = { queryTerms: terms, foldedQuery: foldAlnum(query) }
  return buildCatalogSearchIndex(books)
    .search(terms.join(' '))
    .flatMap(({ id: position, score: baseScore, match }) => {
      const guard = fuzzyTermGuard(terms, match)
      if (!guard.pass) return []
      const { title, author } = books[position]!
      const score = bookSearchScore({ ...typed, baseScore, title, author, match, guard })
      return { position, score }
    })
    .sort((a, b) => b.score - a.score || a.position - b.position)
    .map(({ position }) => books[position]!)
}

function buildCatalogSearchIndex(books: readonly CatalogBook[]): CatalogSearchIndex {
  const known = indexes.get(books)
  if (known) return known
  const index: CatalogSearchIndex = new MiniSearch({
    fields: ['title', 'author'],
    // Cut like a query, which also splits at symbols such as "+".
    tokenize: (text) => foldAlnum(text).split(' '),
    processTerm: foldedQueryTerm,
    searchOptions: {
      prefix: true,
      // A tolerance of 0 becomes false, so that term must match exactly or as a prefix.
      fuzzy: (term) => editTolerance(term) || false,
      boost: { title: 4, author: 2 },
      combineWith: 'AND',
    },
  })
  // Positions are unique even if catalog ids repeat, and lead straight back into `books`.
  index.addAll(books.map(({ title, author }, id) => ({ id, title, author })))
  indexes.set(books, index)
  return index
}
