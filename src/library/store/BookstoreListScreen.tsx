/*
 * Renders the list that the query parameters view and id ask for, out of the catalog and its
 * collections. The body checks for a failed catalog first, then for data still on its way, and
 * only then looks at the view, so the branches below can rely on loaded books.
 */
import { useSearchParams } from 'react-router-dom'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useCollections } from '../catalog/curations'
import { useCatalog } from '../catalog/useCatalog'
import { CollectionRows } from './CollectionRows'
import { SortedBookList } from './SortedBookList'
import { BookRowsSkeleton } from './storeSkeletons'
import './bookstoreListScreen.css'

/** One list of catalog books, or the list of all collections, as the route's query says. */
export function BookstoreListScreen() {
  const [query] = useSearchParams()
  const [view, id] = [query.get('view'), query.get('id') ?? '']
  const { phase, books, coverage, reload } = useCatalog()
  const curations = useCollections(books)
  const { collections } = curations
  // Undefined while the collections load and also for an id that none of them has; the title is
  // then the general one.
  const collection = collections?.find(({ curation }) => curation.id === id)
  useHardwareBack(ROUTES.bookstore)

  // A category's id is also its title. A view that isn't listed here gets the title for all books.
  const titles = new Map([
    ['category', id],
    ['recommend', '为你推荐'],
    ['collection', collection?.curation.title ?? '集合'],
    ['collections', '编辑集合'],
  ])

  const reloadFailed = () => {
    reload()
    // Collections that did load are kept.
    if (curations.failed) curations.reload()
  }

  function renderBody() {
    if (phase === 'error') {
      return (
        <StateMessage kind="error" title="目录加载失败">
          <Button small onClick={reloadFailed}>
            重试
          </Button>
        </StateMessage>
      )
    }
    // Only the two collection views wait for the collections; the other lists appear without them.
    const awaitsCurations = !collections && (view === 'collection' || view === 'collections')
    if (phase === 'loading' || awaitsCurations || !coverage.baselineChecked) {
      return <BookRowsSkeleton coverWidth={48} rowHeight={88} />
    }
    if (view === 'collections') {
      if (collections?.length) return <CollectionRows collections={collections} />
      return <StateMessage title="集合暂不可用" text="稍后再来，或先从分类逛逛" />
    }
    if (view === 'collection') {
      // An unknown id gives an empty list without notes. This books hides the catalog's books
      // inside the block.
      const { books = [], curation } = collection ?? {}
      return (
        <SortedBookList key={id} books={books} notes={curation?.books ?? []} coverage={coverage} />
      )
    }
    // The recommendations and the full list both take all books here and differ in title and key.
    // The key mounts a new list when view or id changes.
    const listed = view === 'category' ? books.filter(({ category }) => category === id) : books
    return <SortedBookList key={`${view} ${id}`} books={listed} coverage={coverage} />
  }

  return (
    <div className="page">
      <SubPageHeader
        title={titles.get(view ?? '') ?? '全部书籍'}
        backLabel="返回发现"
        onBack={() => goBackTo(ROUTES.bookstore)}
      />
      <main className="store-list">{renderBody()}</main>
    </div>
  )
}
