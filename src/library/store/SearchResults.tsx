/*
 * Searches the catalog and shows the matches in a grid that grows as the user scrolls. The matches
 * are computed once for each pair of books and query, and a count decides how many become tiles.
 * An empty element below the grid reports through `useNearView` when more are due. The status line
 * tells the number of matches, not of tiles.
 */
import { useMemo, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useNearView } from '../../ui/useNearView'
import { formatCount } from '../../utils/text/formatCount'
import type { CatalogBook } from '../catalog/catalogFiles'
import { searchCatalog } from '../catalog/catalogSearch'
import { CatalogBookTile } from './CatalogBookTile'

interface SearchResultsProps {
  books: CatalogBook[]
  query: string
  /**
   * A book that isn't in the map is passed on with an undefined coverage.
   */
  coverageById: ReadonlyMap<string, number>
  onOpen: (book: CatalogBook) => void
  onClear: () => void
}

/** One letter matches much of a catalog, so tiles are rendered as the user scrolls. */
const TILES_PER_STEP = 30
const QUOTED_LENGTH = 40

export function SearchResults({ books, query, coverageById, onOpen, onClear }: SearchResultsProps) {
  const results = useMemo(() => searchCatalog(books, query), [books, query])
  // The count is stored with its query, so a new query starts at 30 in the same render, with no
  // effect to reset it. After 90 tiles for "a", typing "ab" shows 30 at most.
  const [extended, setExtended] = useState({ query, count: TILES_PER_STEP })
  const count = extended.query === query ? extended.count : TILES_PER_STEP
  const showMore = () => setExtended({ query, count: count + TILES_PER_STEP })
  // The callback is withdrawn once the count covers the results: 70 matches go through 30, 60 and
  // 90, and then nothing more is asked for.
  const endRef = useNearView<HTMLDivElement>(
    600,
    count < results.length ? showMore : undefined,
    count,
  )
  return (
    <div>
      <p className="discover-note discover-match-count" role="status">
        {formatCount(results.length)} 本匹配
      </p>
      {results.length === 0 && (
        <StateMessage
          icon="search"
          title={`没有找到与 “${query.trim().slice(0, QUOTED_LENGTH)}” 匹配的书`}
          text={['检查拼写，', '或只输入书名的一部分 / ', '试试作者名']}
        >
          <Button small onClick={onClear}>
            清空搜索
          </Button>
        </StateMessage>
      )}
      <div className="catalog-grid">
        {results.slice(0, count).map((book) => (
          <CatalogBookTile
            key={book.id}
            book={book}
            coverage={coverageById.get(book.id)}
            onOpen={onOpen}
          />
        ))}
      </div>
      <div ref={endRef} />
    </div>
  )
}
