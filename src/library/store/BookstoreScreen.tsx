/*
 * Joins the catalog, the vocabulary coverage, the collections, the journal and the shared list
 * into one tab. The catalog decides between skeleton, error and content; once there are books, a
 * query that isn't empty after folding puts search results in place of the sections. Each time the
 * tab becomes current, the baseline is refreshed and the sources that failed are asked again. The
 * scroll position is saved before a book opens, and useKeptScroll is told when the content has
 * settled.
 */
import { Fragment, useDeferredValue, useEffect, useEffectEvent, useState } from 'react'
import { JournalSection } from '../../ai/journal/JournalSection'
import { openJournalArticle } from '../../ai/journal/journalBooks'
import { useJournalList } from '../../ai/journal/useJournalList'
import { navigateTo, useIsCurrentPath } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { Button } from '../../ui/controls/Button'
import { TabPageHeader } from '../../ui/controls/PageHeader'
import { ScrollView } from '../../ui/controls/ScrollView'
import { StateMessage } from '../../ui/controls/StateMessage'
import { SearchField } from '../../ui/controls/TextField'
import { Icon } from '../../ui/icons/Icon'
import { foldCollapse } from '../../utils/text/foldText'
import type { CatalogBook } from '../catalog/catalogFiles'
import { useCollections } from '../catalog/curations'
import { useCatalog } from '../catalog/useCatalog'
import { useSharedBooks } from '../sharedList/useSharedBooks'
import { AddedNotice } from './AddedNotice'
import { DiscoverPicks } from './DiscoverPicks'
import { CategoryTiles, DiscoverCollections, SharedListEntry } from './DiscoverSections'
import { SearchResults } from './SearchResults'
import { BookstoreSkeleton } from './storeSkeletons'
import { useKeptScroll } from './useKeptScroll'
import './bookstoreScreen.css'

const FETCH_TIME: Intl.DateTimeFormatOptions = {
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
}

/** Statuses of a section that may still appear. */
const UNSETTLED = ['idle', 'loading', 'partial']

/** The tab "发现". It stays mounted, so its catalog, query and position survive other screens. */
export function BookstoreScreen() {
  const text = usePageText('bookstore')
  const isCurrent = useIsCurrentPath(ROUTES.bookstore)
  const [coversEnabled, setCoversEnabled] = useState(isCurrent)
  // A latch set during render, which makes React render again at once: covers stay off while the
  // tab is mounted but not yet visited, and stay on after the user leaves it. The check for the
  // old value prevents an endless loop.
  if (isCurrent && !coversEnabled) setCoversEnabled(true)

  const { phase, result, books, coverage, reload } = useCatalog()
  const curations = useCollections(books)
  const { collections } = curations
  const journal = useJournalList(isCurrent)
  // One entry per page is enough, since only the status and the total are used here.
  const sharedList = useSharedBooks({ pageSize: 1, enabled: isCurrent })
  // True while a section may still appear or grow. A scroll position restored before that would
  // end up at other content, or beyond the end of a page that is still short.
  const isFilling =
    !collections ||
    !coverage.baselineChecked ||
    [coverage.status, journal.status].some((status) => UNSETTLED.includes(status))
  const { viewRef, saveScroll } = useKeptScroll(isCurrent && phase === 'ready' && !isFilling)
  const [typed, setTyped] = useState('')
  // The field follows typed at once, while the search over the catalog uses this value, which may
  // lag behind so that typing stays smooth.
  const query = useDeferredValue(typed)

  /** Asks again for what could not be had, or only came from an earlier visit's copy. */
  const reloadFailed = () => {
    // An offline result counts as one to renew although books are on show, so coming back to the
    // tab also tries to replace the stored catalog.
    if (phase === 'error' || result?.offline) reload()
    if (curations.failed) curations.reload()
    if (journal.status === 'error' || journal.offline) journal.reload()
    if (sharedList.status === 'error') sharedList.reload()
  }
  // An effect event sees the current statuses without making them dependencies. As dependencies
  // they would run the effect on each change, and a source that keeps failing would be asked again
  // without end.
  const comeIntoView = useEffectEvent(() => {
    // The user may have taken a test or learned words meanwhile.
    coverage.refreshBaseline({ revalidate: true })
    reloadFailed()
  })
  useEffect(() => {
    if (isCurrent) comeIntoView()
  }, [isCurrent])

  const search = (next: string) => {
    setTyped(next)
    // Goes back to the top, since the old offset belongs to the previous content. Clearing the
    // search comes through here too.
    viewRef.current?.scrollTo(0)
  }
  const openBook = ({ id }: CatalogBook) => {
    // Has to come before the navigation, while the view still stands where the user left it.
    saveScroll()
    navigateTo(ROUTES.bookstoreDetail(id))
  }

  return (
    <div className="page discover">
      <TabPageHeader title="发现" />
      <div className="discover-top">
        <SearchField placeholder="搜索书名或作者" value={typed} onChange={search} />
        <AddedNotice isCurrent={isCurrent} />
      </div>
      <ScrollView
        ref={viewRef}
        wrapperTag="main"
        className="page-body above-tabs"
        contentClassName="discover-column discover-sections"
      >
        {phase === 'loading' && <BookstoreSkeleton />}
        {phase === 'error' && (
          <StateMessage
            kind="error"
            title={text('errorText', '目录加载失败')}
            text="请检查网络后重试"
          >
            <Button small onClick={reloadFailed}>
              <Icon name="refresh" size={16} />
              {text('retryLabel', '重试')}
            </Button>
          </StateMessage>
        )}
        {result?.offline && (
          <p className="discover-note">
            <Icon name="history" size={16} />
            {text('offlineNote', '离线目录')} ·{' '}
            {new Date(result.fetchedAt).toLocaleString('zh-CN', FETCH_TIME)}
          </p>
        )}
        {result && books.length === 0 && (
          <StateMessage title={text('emptyText', '书城暂无书目')} text="新一批公版书正在整理" />
        )}
        {books.length > 0 &&
          (foldCollapse(query) ? (
            <SearchResults
              books={books}
              query={query}
              coverageById={coverage.coverageById}
              onOpen={openBook}
              onClear={() => search('')}
            />
          ) : (
            // The fresh catalog also asks anew for the covers that failed beside the stored one.
            <Fragment key={String(result?.offline)}>
              <DiscoverPicks
                books={books}
                coverage={coverage}
                coversEnabled={coversEnabled}
                onOpen={openBook}
              />
              <JournalSection
                articles={journal.articles}
                loading={!journal.settled}
                onOpen={(article) => openJournalArticle(article, navigateTo, ROUTES.bookstore)}
                onOpenAll={() => navigateTo(ROUTES.journal)}
              />
              <CategoryTiles />
              <DiscoverCollections collections={collections ?? []} coversEnabled={coversEnabled} />
              <SharedListEntry status={sharedList.status} total={sharedList.total} />
            </Fragment>
          ))}
      </ScrollView>
    </div>
  )
}
