import MiniSearch, { type MatchInfo } from 'minisearch'
import { editTolerance, prefixAwareDistance } from '../../utils/editDistance'
import { foldAlnum, foldCollapse, foldedQueryTerm, queryTerms } from '../../utils/foldText'
import type { CatalogBook } from './catalogFiles'

type Field = 'title' | 'author'

/** A book by its position in the catalog, with title and author folded for ranking. */
type IndexedBook = Record<Field, string> & { id: number }

interface CatalogSearchIndex {
  index: MiniSearch<IndexedBook>
  documents: IndexedBook[]
}

/** For a field that equals the query, begins with it or contains it, and for holding all its terms. */
const FIELD_POINTS = {
  title: { equal: 1000, start: 300, within: 150, terms: 100 },
  author: { equal: 120, start: 80, within: 40, terms: 30 },
}
const POINTS_PER_EDIT = -25

const indexes = new WeakMap<readonly CatalogBook[], CatalogSearchIndex>()

/** The books whose title and author match, best first; forgives typos and unfinished words. */
export function searchCatalog(books: readonly CatalogBook[], query: string): CatalogBook[] {
  if (!foldCollapse(query)) return [...books]
  const terms = queryTerms(query)
  if (terms.length === 0) return []
  const { index, documents } = buildCatalogSearchIndex(books)
  const folded = foldAlnum(query)
  return index
    .search(terms.join(' '))
    .flatMap(({ id, score, match }) => {
      const { edits, pass } = fuzzyTermGuard(terms, match)
      if (!pass) return []
      const pointsOf = (field: Field) =>
        wholeFieldPoints(field, documents[id]![field], folded) +
        FIELD_POINTS[field].terms * termFieldShare(terms, match, field)
      return {
        id,
        points: score + pointsOf('title') + pointsOf('author') + POINTS_PER_EDIT * edits,
      }
    })
    .sort((a, b) => b.points - a.points || a.id - b.id)
    .map(({ id }) => books[id]!)
}

function buildCatalogSearchIndex(books: readonly CatalogBook[]): CatalogSearchIndex {
  const known = indexes.get(books)
  if (known) return known
  const index = new MiniSearch<IndexedBook>({
    fields: ['title', 'author'],
    processTerm: foldedQueryTerm,
    searchOptions: {
      prefix: true,
      fuzzy: (term) => editTolerance(term) || false,
      boost: { title: 4, author: 2 },
      combineWith: 'AND',
    },
  })
  const documents = books.map(({ title, author }, id) => ({
    id,
    title: foldAlnum(title),
    author: foldAlnum(author),
  }))
  index.addAll(documents)
  indexes.set(books, { index, documents })
  return { index, documents }
}

/** The index allows each term its typos; taken together they would match nearly anything. */
function fuzzyTermGuard(terms: string[], match: MatchInfo): { edits: number; pass: boolean } {
  const matched = Object.keys(match)
  const perTerm = terms.map((term) =>
    Math.min(...matched.map((to) => prefixAwareDistance(term, to))),
  )
  const edits = perTerm.reduce((total, distance) => total + distance)
  const isAnchored = terms.length === 1 || perTerm.includes(0)
  return { edits, pass: isAnchored && edits <= terms.length + 1 }
}

function termFieldShare(terms: string[], match: MatchInfo, field: Field): number {
  const inField = Object.keys(match).filter((matched) => match[matched]!.includes(field))
  const found = terms.filter((term) =>
    inField.some((matched) => prefixAwareDistance(term, matched) <= editTolerance(term)),
  )
  return found.length / terms.length
}

function wholeFieldPoints(field: Field, text: string, query: string): number {
  const { equal, start, within } = FIELD_POINTS[field]
  if (text === query) return equal
  if (text.startsWith(query)) return start
  return text.includes(query) ? within : 0
}
