/*
 * Lays out a prepared review history as a row of chips under a line with its date range and total.
 * A long history is cut to its latest reviews until the user expands it, and an overdue card gets
 * a closing chip with the days. The expanded state belongs to the parent.
 */
import type { CSSProperties } from 'react'
import { collapseHistory, type ReviewHistoryView } from '../../reviews/reviewHistory'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { formatCount } from '../../utils/text/formatCount'
import './reviewHistoryTimeline.css'

interface ReviewHistoryTimelineProps {
  view: ReviewHistoryView
  /** A long history shows all of its reviews, not only the latest. */
  expanded: boolean
  onToggleExpanded: () => void
}

/** Every review of a card as a chip with its day and rating. */
export function ReviewHistoryTimeline({
  view,
  expanded,
  onToggleExpanded,
}: ReviewHistoryTimelineProps) {
  const { total, firstDate, lastDate, overdueDays } = view
  // Returns before the date line, which has no dates to show without reviews.
  if (total === 0) {
    return (
      <StateMessage icon="history" title="还没有记忆记录" text="这张卡完成第一次评分后会出现" />
    )
  }
  // `collapsed` tells that reviews were left out. The button also shows while `expanded` is set,
  // since otherwise a full list could not be folded again.
  const { list, collapsed } = collapseHistory(view.chips, expanded)
  return (
    <div className="review-timeline">
      <p className="t-sub sec">
        {firstDate}
        {lastDate !== firstDate && ` → ${lastDate}`} <span className="muted">│</span>{' '}
        <b className="phrase">记忆 {total} 次</b>
      </p>
      {collapsed && <p className="t-small muted">以下为最近 {list.length} 次</p>}
      <ol>
        {list.map(({ key, tone, text }) => (
          <li
            key={key}
            className="pill"
            style={tone === 'unknown' ? {} : ({ '--tone': `var(--rate-${tone})` } as CSSProperties)}
          >
            {text}
          </li>
        ))}
        {overdueDays !== null && (
          <li className="pill is-overdue">已逾期 {formatCount(overdueDays)} 天</li>
        )}
      </ol>
      {(collapsed || expanded) && (
        <Button small variant="plain" onClick={onToggleExpanded}>
          {expanded ? '收起' : `展开全部 ${total} 次`}
        </Button>
      )}
    </div>
  )
}
