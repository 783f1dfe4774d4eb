/*
 * Builds the header of the shelf: today's reading time, the entry for recommending, the import
 * button, the statistics and a menu. The import button opens a file picker whose file goes to the
 * parent, which reports back through `isImporting`. The menu is put together separately, as some
 * of its entries depend on the platform or the build channel.
 */
import { useDailyArticleContext } from '../../ai/shorts/DailyArticleProvider'
import { BOOK_FILE_EXTENSIONS } from '../../db/books/bookFiles'
import { getUncardedCount } from '../../db/database'
import { nativeBridge } from '../../platform/nativeBridge'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { getBuildChannel } from '../../platform/updates/buildChannel'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { BareButton, IconButton } from '../../ui/controls/Button'
import { TabPageHeader } from '../../ui/controls/PageHeader'
import { Spinner } from '../../ui/controls/Progress'
import { useFilePicker } from '../../ui/controls/useFilePicker'
import { Icon } from '../../ui/icons/Icon'
import { type MenuItem, MoreMenuButton } from '../../ui/overlays/MoreMenuButton'
import { useLoaded } from '../../ui/useLoaded'
import { dateKey } from '../../utils/time/days'
import { formatReadingTime } from '../../utils/time/readingTime'
import { RecommendEntry } from '../sharedList/RecommendEntry'

interface ShelfHeaderProps {
  /** Undefined while it is unknown or the shelf is empty. */
  todayReadingMs: number | undefined
  /**
   * Locks the import button and turns its icon into a spinner, so a second import cannot be
   * started from here meanwhile.
   */
  isImporting: boolean
  onPick: (file: File) => void
  onRecommended: (resultText: string) => void
}

export function ShelfHeader({
  todayReadingMs,
  isImporting,
  onPick,
  onRecommended,
}: ShelfHeaderProps) {
  const picker = useFilePicker({
    accept: BOOK_FILE_EXTENSIONS.join(','),
    // Only the first of the picked files is handed on.
    onPick: ([file]) => onPick(file),
  })
  const menuItems = useShelfMenu()
  return (
    <TabPageHeader title="书架">
      {todayReadingMs !== undefined && (
        <p className="shelf-today num">
          {todayReadingMs > 0 ? (
            <>
              今日 <span className="phrase">{formatReadingTime(todayReadingMs)}</span>
            </>
          ) : (
            '今日还没读'
          )}
        </p>
      )}
      <RecommendEntry onResult={onRecommended} />
      <BareButton
        className="icon-btn"
        aria-label="导入书籍"
        disabled={isImporting}
        onClick={picker.open}
      >
        {isImporting ? <Spinner label="正在导入" /> : <Icon name="plus" />}
      </BareButton>
      <IconButton icon="chart" label="阅读统计" onClick={() => navigateTo(ROUTES.readingStats)} />
      <MoreMenuButton items={menuItems} />
      {picker.input}
    </TabPageHeader>
  )
}

function useShelfMenu(): MenuItem[] {
  // Counts as 0 until the query has delivered, and follows the store from then on.
  const count = useLiveStoreQuery(getUncardedCount, [], 0)
  // The debugging entry appears only once the channel is known to be 'dev'.
  const { value: channel } = useLoaded(getBuildChannel, 'shelf')
  const { retry } = useDailyArticleContext()
  const regenerate: MenuItem = {
    icon: 'refresh',
    label: '重新生成今日短文（调试）',
    // The deletion is awaited before `retry`, so that the new attempt does not run while the old
    // article is still stored. If it fails, `retry` is not called.
    async onClick() {
      if (!confirm('删除今天这篇短文与它的阅读记录，然后重新生成？')) return
      // Imported on demand, so this code does not load the module until the entry is used.
      const { deleteArticleOfDate } = await import('../../ai/shorts/dailyArticle')
      // The date is taken at the click, not at rendering, so a shelf left open past midnight acts
      // on the new day.
      await deleteArticleOfDate(dateKey(Date.now()))
      retry()
    },
  }
  const scan: MenuItem = {
    icon: 'search',
    label: '扫描本地书籍',
    onClick: () => navigateTo(ROUTES.bookScan),
  }
  // Scanning for local books is offered only inside the native app.
  return [
    ...(nativeBridge.isNative() ? [scan] : []),
    { icon: 'bookmark', label: '我的摘录', count, onClick: () => navigateTo(ROUTES.staging) },
    { icon: 'pencil', label: '短文设置', onClick: () => navigateTo(ROUTES.shorts) },
    ...(channel === 'dev' ? [regenerate] : []),
  ]
}
