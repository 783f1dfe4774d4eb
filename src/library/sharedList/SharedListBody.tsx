/*
 * Decides what stands in the place of the shared list and, once there is something to show, draws
 * search field, leaderboard, groups and footer. The checks run in a fixed order: sign-in, error,
 * loading, missing vocabulary baseline, empty list. Each one relies on those before it having been
 * ruled out. Search text and groups belong to the parent; sorting and loading more go straight to
 * the list hook.
 */
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { SearchField } from '../../ui/controls/TextField'
import { formatCount } from '../../utils/text/formatCount'
import { BookRowsSkeleton } from '../store/storeSkeletons'
import { SharedBookSection, SharedLeaderboard } from './SharedBookViews'
import type { SharedBookEntry, SharedBookGroup } from './sharedGroups'
import type { useSharedBooks } from './useSharedBooks'

interface SharedListBodyProps {
  list: ReturnType<typeof useSharedBooks>
  groups: SharedBookGroup[]
  /**
   * Null as long as it isn't known; only false brings up the vocabulary-test prompt.
   */
  hasBaseline: boolean | null
  query: string
  onQuery: (query: string) => void
  onOpen: (entry: SharedBookEntry) => void
}

/** The list, or the sign-in, error or vocabulary-test prompt in its place. */
export function SharedListBody(props: SharedListBodyProps) {
  const { list, groups, hasBaseline, query } = props
  if (list.status === 'signed-out') {
    // Passed along so that the account page knows which page sent the user there.
    const state = { from: ROUTES.bookstoreShared }
    return (
      <StateMessage
        icon="user"
        title="登录后可查看其他读者推荐的书"
        text={['推荐只上传书名、作者与书籍指纹，', '不涉及书籍内容']}
      >
        <Button
          small
          variant="primary"
          onClick={() => navigateTo(ROUTES.settingsAccount, { state })}
        >
          去登录
        </Button>
      </StateMessage>
    )
  }
  if (list.status === 'error') {
    return (
      <StateMessage kind="error" title="众荐书目加载失败">
        <Button small onClick={list.reload}>
          重试
        </Button>
      </StateMessage>
    )
  }
  if (list.status === 'loading') {
    return groups.length === 0 && <BookRowsSkeleton coverWidth={34} rowHeight={64} />
  }
  // Has to come before the check for an empty list: the screen passes no groups without a
  // baseline, so a full list would otherwise be announced as having no recommendations.
  if (hasBaseline === false) {
    return (
      <StateMessage
        icon="target"
        title="测一下词汇量，这些书就能按你的水平标好档位"
        text={['众荐书目里的每本书都会算出', '「你能读懂多少」']}
      >
        <Button
          small
          variant="primary"
          onClick={() => navigateTo(ROUTES.vocabTestBefore(ROUTES.bookstoreShared))}
        >
          去测试
        </Button>
      </StateMessage>
    )
  }
  // A query of blanks matches every book, so no groups then means that the list itself is empty.
  // With a real query the code goes on to the grouped list, which keeps the search field in reach
  // for changing it.
  if (groups.length === 0 && !query.trim()) {
    return (
      <StateMessage
        title="还没有人推荐"
        text={['打开任意一本本地书的详情页，', '点右上角 ⋯ →「推荐到众荐书目」', '来做第一个']}
      />
    )
  }
  return <GroupedList {...props} />
}

/**
 * The search field stands outside the branch on the number of hits, so it stays mounted and keeps
 * the focus when a keystroke leaves no match. The sort button is labelled with the order it
 * switches to, not the current one.
 */
function GroupedList({ list, groups, query, onQuery, onOpen }: SharedListBodyProps) {
  const { total, sort, loadingMore } = list
  // Counts the books left after the search, whereas total is the server's count for the whole
  // list. Without a query, 30 shown of 45 offers to load more, and 45 of 45 gives the closing
  // line.
  const shown = groups.flatMap(({ books }) => books).length
  return (
    <>
      <div>
        {shown > 0 && (
          <div className="catalog-heading">
            <p className="t-small muted">
              其他读者推荐的 {formatCount(total)} 本书 · 档位按你的词汇量计算
            </p>
            <Button
              small
              variant="plain"
              onClick={() => list.setSort(sort === 'fit' ? 'latest' : 'fit')}
            >
              {sort === 'fit' ? '最新推荐' : '按我的水平'}
            </Button>
          </div>
        )}
        <SearchField placeholder="搜书名或作者" value={query} onChange={onQuery} />
      </div>
      {shown === 0 ? (
        <StateMessage icon="search" title="没有匹配的书" text="换个关键词试试" />
      ) : (
        <>
          <SharedLeaderboard items={list.leaderboard} />
          {groups.map((group) => (
            <SharedBookSection key={group.label} group={group} onOpen={onOpen} />
          ))}
          <div className="shared-footer t-small muted">
            {total > shown ? (
              <Button small disabled={loadingMore} onClick={list.loadMore}>
                {loadingMore ? '加载中…' : '加载更多'}
              </Button>
            ) : (
              `已全部加载 · 共 ${formatCount(total)} 本`
            )}
          </div>
        </>
      )}
    </>
  )
}
