/*
 * Offers a rail of bookstore books picked by the user's coverage, and renders nothing when there
 * are none to pick.
 */
import { useMemo } from 'react'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import type { CatalogBook } from '../catalog/catalogFiles'
import { pickDiscoverBooks } from '../catalog/fitOrder'
import { useCatalog } from '../catalog/useCatalog'
import { CatalogBookTile } from '../store/CatalogBookTile'

/**
 * The number of books asked for; the rail shows whatever comes back, so it may be shorter.
 */
const SHARED_FALLBACK_COUNT = 12

/** Books of the bookstore, to fill a shared list that is still short. */
export function SharedOfficialFallback() {
  const { books, coverage } = useCatalog()
  // Picks again only when the catalogue or the coverage changes, not on each render of the page.
  const picks = useMemo(
    () => pickDiscoverBooks(books, coverage.coverageById, SHARED_FALLBACK_COUNT),
    [books, coverage.coverageById],
  )
  if (picks.length === 0) return null
  // Opens the book's detail page and passes the shared list as the page it was opened from.
  const open = ({ id }: CatalogBook) =>
    navigateTo(ROUTES.bookstoreDetail(id), { state: { from: ROUTES.bookstoreShared } })
  return (
    <section>
      <div className="catalog-heading">
        <h2>官方书城 · 适合你的</h2>
        <span className="t-small muted">可下载阅读</span>
      </div>
      <div className="catalog-rail">
        {picks.map((book) => (
          <CatalogBookTile key={book.id} book={book} onOpen={open} />
        ))}
      </div>
    </section>
  )
}
