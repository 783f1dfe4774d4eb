/*
 * Supplies the shelf with its tiles of shorts. Today's tile follows the daily article context,
 * whereas the past ones come from a live query of the stored articles; ShelfShortCard draws both
 * kinds.
 */
import { listArticles } from '../../../db/database'
import { navigateTo } from '../../../platform/navigation/routeStore'
import { ROUTES } from '../../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../../platform/useLiveStoreQuery'
import { useTodayKey } from '../../../utils/time/useTodayKey'
import { openArticle } from '../articleBook'
import { useDailyArticleContext } from '../DailyArticleProvider'
import { ShelfShortCard } from './ShelfShortCard'

const PAST_SHOWN = 8

/** The shelf's tile of today's short. */
export function TodayShortTile({ showTodayBadge }: { showTodayBadge: boolean }) {
  const { status, article, quizPaused } = useDailyArticleContext()
  // A ready article opens directly. In any other state the click leads to the shorts screen, which
  // offers the action that fits the status.
  const open = () =>
    status === 'ready' && article
      ? openArticle(article, ROUTES.bookshelf)
      : navigateTo(ROUTES.shorts)
  return (
    <ShelfShortCard
      article={article}
      status={status}
      quizPaused={quizPaused}
      showTodayBadge={showTodayBadge}
      onClick={open}
    />
  )
}

/** The tiles of the shelf's tab of shorts: today's, the last ones, and the way to all. */
export function ShortTiles() {
  const today = useTodayKey()
  // Asks for one more than is shown, because today's article may be among the results and has a
  // tile of its own. Of 9 articles, removing today's leaves 8; if today's is not there, the slice
  // cuts the 9 down to 8.
  const newest = useLiveStoreQuery(() => listArticles(PAST_SHOWN + 1), [], [])
  const past = newest.filter(({ dateKey }) => dateKey !== today).slice(0, PAST_SHOWN)
  return (
    <>
      <TodayShortTile showTodayBadge />
      {past.map((article) => (
        <ShelfShortCard
          key={article.dateKey}
          article={article}
          status="ready"
          today={false}
          onClick={() => openArticle(article, ROUTES.bookshelf)}
        />
      ))}
      {past.length > 0 && (
        <button
          type="button"
          className="short-card-all"
          onClick={() => navigateTo(ROUTES.shortsArchive, { state: { from: ROUTES.bookshelf } })}
        >
          查看全部
        </button>
      )}
    </>
  )
}
