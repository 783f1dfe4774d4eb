/*
 * Draws one short as a clickable tile with a cover picture. A ready article shows its title and
 * quiz progress; while today's is loading or being written, the tile shows the day's cover with a
 * busy label; the other statuses show a few lines of copy and a call to action. One helper builds
 * the button for all three views, and the caller decides through onClick where a click leads.
 */
import { type ReactNode, useState } from 'react'
import type { DailyArticle } from '../../../db/schema'
import { BusyBar } from '../../../ui/controls/Progress'
import { Icon } from '../../../ui/icons/Icon'
import { useTodayKey } from '../../../utils/time/useTodayKey'
import type { DailyArticleStatus } from '../todaysArticle'
import { shortCoverUrl, shortCoverUrlForDate, shortStatusLabel } from './shortLabels'
import { useJudgedCount } from './useJudgedCount'
import './shelfShortCard.css'

interface ShelfShortCardProps {
  article?: DailyArticle
  status: DailyArticleStatus
  today?: boolean
  showTodayBadge?: boolean
  quizPaused?: boolean
  onClick: () => void
}

/**
 * The order matters, since the tuple is destructured by position. An empty list of title lines
 * asks for the busy view.
 */
type Copy = [titleLines: string[], line: string, callToAction: string]

/**
 * The type demands copy for each status except 'ready', so a newly added status does not compile
 * until it has its texts here.
 */
const SHELF_SHORT_COPY: Record<Exclude<DailyArticleStatus, 'ready'>, Copy> = {
  disabled: [['今天的短文', '还没生成'], '开启后每天一篇', '开启每日短文'],
  pendingTomorrow: [['今天还没', '生成短文'], '明天起自动生成', '生成今日短文'],
  loading: [[], '正在准备今日短文…', '请稍候'],
  generating: [[], '正在写今天的短文…', '查看进度'],
  aiUnavailable: [['AI 暂不可用'], '恢复后自动生成', '点按查看'],
  noWords: [['还没有', '可用难词'], '先测一次词汇量', '去测词汇量'],
  loginRequired: [['登录后', '继续生成'], '当前未登录', '去登录'],
  failed: [['生成失败'], '点按查看原因', '去处理'],
}

/** A short as a tile of the shelf, or a tile that tells why today's is not there yet. */
export function ShelfShortCard({
  article,
  status,
  today = true,
  showTodayBadge = true,
  quizPaused = false,
  onClick,
}: ShelfShortCardProps) {
  const todayKey = useTodayKey()
  const judgedCount = useJudgedCount(article)
  // Keeps the URL that failed rather than a flag, so a different cover, such as the article's own
  // after the day's, is still tried.
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const dateCoverUrl = shortCoverUrlForDate(todayKey)
  // False for past tiles or when the badge is switched off, and React renders false as nothing.
  const todayBadge = today && showTodayBadge && <span className="short-card-badge">今日</span>

  // A cover that failed to load is left out entirely, so the face stands without a broken picture.
  const tile = (view: string, label: string, coverUrl: string, face: ReactNode) => (
    <button
      type="button"
      className="short-card"
      data-view={view}
      aria-label={label}
      onClick={onClick}
    >
      {coverUrl !== brokenUrl && (
        <img src={coverUrl} alt="" draggable={false} onError={() => setBrokenUrl(coverUrl)} />
      )}
      <span className="short-card-face">{face}</span>
    </button>
  )

  if (status === 'ready' && article) {
    const progress = shortStatusLabel(article, judgedCount)
    return tile(
      'ready',
      `${today ? '今日' : '往期'}短文：${article.topicTitle}`,
      shortCoverUrl(article.topicKey),
      <>
        <span className="short-card-top">
          {todayBadge}
          {progress && <span className="short-card-badge">{progress}</span>}
        </span>
        <b className="one-line">{article.topicTitle}</b>
        {quizPaused && '出题已暂停'}
      </>,
    )
  }

  // "ready" without an article lasts a moment, when the day has just changed.
  const [titleLines, line, callToAction] = SHELF_SHORT_COPY[status === 'ready' ? 'loading' : status]
  // The busy view relies on its picture. If the day's cover is broken, 'generating' falls through
  // to the copy view, which has no title lines but still shows its line and '查看进度'.
  if (titleLines.length === 0 && dateCoverUrl !== brokenUrl) {
    return tile(
      'busy',
      line,
      dateCoverUrl,
      <>
        <span className="short-card-badge">{line}</span>
        {status === 'generating' && <BusyBar label={line} />}
      </>,
    )
  }
  return tile(
    'copy',
    '今日短文',
    dateCoverUrl,
    <>
      <span className="short-card-top">{todayBadge}</span>
      <b>{titleLines.join('\n')}</b>
      <span className="one-line">{line}</span>
      <span className="short-card-action">
        {callToAction}
        <Icon name="chevron" />
      </span>
    </>,
  )
}
