/*
 * Lists stored shorts from a live query as rows with topic, date and number of words. A click
 * opens the article with this archive as the route passed along, and an empty list gets a message
 * that points to today's short.
 */
import { listArticles } from '../../../db/database'
import { useBackTarget } from '../../../platform/navigation/hardwareBack'
import { ROUTES } from '../../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../../platform/useLiveStoreQuery'
import { SubPageHeader } from '../../../ui/controls/PageHeader'
import { ScrollView } from '../../../ui/controls/ScrollView'
import { SettingsGroup, SettingsRow } from '../../../ui/controls/SettingsRow'
import { StateMessage } from '../../../ui/controls/StateMessage'
import { formatDateKeyLabel } from '../../../utils/time/dateText'
import { useTodayKey } from '../../../utils/time/useTodayKey'
import { openArticle } from '../articleBook'

/**
 * An upper bound for the one query made here; the screen has no paging beyond it.
 */
const ARCHIVE_LENGTH = 60

export function ShortsArchiveScreen() {
  const { goBack } = useBackTarget()
  // Today's article stays in this list, unlike among the shelf's past tiles, and is only marked
  // with a badge.
  const today = useTodayKey()
  // Starting from undefined rather than an empty list keeps "not loaded yet" apart from "nothing
  // stored", so the empty message does not flash while the query runs.
  const articles = useLiveStoreQuery(() => listArticles(ARCHIVE_LENGTH), [], undefined)
  return (
    <div className="page">
      <SubPageHeader title="往期短文" backLabel="返回书架" onBack={goBack} />
      <ScrollView wrapperTag="main" className="page-body" contentClassName="page-column">
        {articles?.length === 0 && (
          <StateMessage title="还没有往期短文" text="回到书架，打开「今日短文」读一篇" />
        )}
        <SettingsGroup>
          {articles?.map((article) => (
            <SettingsRow
              key={article.dateKey}
              variant="hub"
              title={article.topicTitle}
              badge={article.dateKey === today ? '今日' : undefined}
              sub={`${formatDateKeyLabel(article.dateKey)} · ${article.words.length} 个词`}
              chevron
              onClick={() => openArticle(article, ROUTES.shortsArchive)}
            />
          ))}
        </SettingsGroup>
      </ScrollView>
    </div>
  )
}
