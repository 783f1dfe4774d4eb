/*
 * Shows the full list of articles as a page of its own, with one view for each state of
 * useJournalList: placeholder rows before the first answer, an error with a retry, a note for an
 * empty day, or the list itself. A tap on a row goes to openJournalArticle, which downloads the
 * article and navigates to the reader or falls back to the source. The rows and the placeholders
 * share their row classes, so a change to the layout of one concerns the other.
 */
import { tryOpenExternalUrl } from '../../platform/externalLinks'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Banner } from '../../ui/controls/Banner'
import { Button } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { ScrollView } from '../../ui/controls/ScrollView'
import { StateMessage } from '../../ui/controls/StateMessage'
import { Down, repeat, SkeletonBlock } from '../../ui/skeletons/blocks'
import { JournalCaption } from './JournalCaption'
import { JournalCover } from './JournalCover'
import { type JournalArticle, journalSectionLabel } from './journalArticle'
import { openJournalArticle } from './journalBooks'
import { useJournalList } from './useJournalList'

/**
 * Sent as the limit of the request; without it fetchJournalList would ask for 20.
 */
const LIST_LENGTH = 30

export function JournalListScreen() {
  // The list is enabled from the first render, so it loads on mount. After an error, reload() goes
  // through 'loading' again and the placeholders replace the message.
  const { status, articles, offline, reload } = useJournalList(true, LIST_LENGTH)
  const { goBack } = useBackTarget()
  return (
    <div className="page">
      <SubPageHeader title="外刊" backLabel="返回发现" onBack={goBack} />
      <ScrollView wrapperTag="main" className="page-body" contentClassName="page-column">
        {(status === 'idle' || status === 'loading') && <PlaceholderRows />}
        {status === 'error' && (
          <StateMessage kind="error" title="外刊加载失败" text="请检查网络后重试">
            <Button small onClick={reload}>
              重试
            </Button>
          </StateMessage>
        )}
        {status === 'empty' && <StateMessage title="今天还没有新内容" text="明天再来看看" />}
        {status === 'ready' && (
          <>
            {offline && <Banner tone="warning">离线内容 · 仅显示上次加载的文章</Banner>}
            <div className="inset-grouped">
              {articles.map((article) => (
                <JournalRow
                  key={article.id}
                  article={article}
                  onClick={() => openJournalArticle(article, navigateTo, ROUTES.journal)}
                />
              ))}
            </div>
            <p className="group-note">
              内容来自各源，按各自许可展示；每篇均为完整文章，来源与原文链接见署名。
            </p>
          </>
        )}
      </ScrollView>
    </div>
  )
}

/**
 * The two buttons are siblings because HTML allows no button inside another. The thumbnail shows
 * the first character of the section label: 'science' gives 科, and a missing or unknown section
 * falls back to 阅读 and gives 阅.
 */
function JournalRow({ article, onClick }: { article: JournalArticle; onClick: () => void }) {
  return (
    <div className="row journal-row">
      <JournalCover article={article} className="journal-thumbnail">
        {journalSectionLabel(article.section)[0]}
      </JournalCover>
      <button type="button" className="row-main row-hit" onClick={onClick}>
        <JournalCaption article={article} />
      </button>
      <button
        type="button"
        className="journal-source"
        aria-label={`打开原文：${article.title}`}
        onClick={() => tryOpenExternalUrl(article.sourceUrl)}
      >
        原文 ↗
      </button>
    </div>
  )
}

/**
 * Hidden from assistive technology, since the five rows carry no content.
 */
function PlaceholderRows() {
  return (
    <div className="inset-grouped" aria-hidden="true">
      {repeat(5, (at) => (
        <div key={at} className="row journal-row">
          <SkeletonBlock w={40} h={54} r={4} />
          <Down>
            <SkeletonBlock w={200} h={16} />
            <SkeletonBlock w={120} h={12} />
          </Down>
        </div>
      ))}
    </div>
  )
}
