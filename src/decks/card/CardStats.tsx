/*
 * Draws the rating statistics of one card: its due status, error rate and review count, a bar for
 * each rating, and the latest run of failures. The numbers arrive computed; only the bar heights
 * and the status colour are worked out here.
 */
import type { CSSProperties } from 'react'
import { type Card, type CardRatingStats, cardWordOf, formatDueTime } from '../../db/database'
import { EASE_KEYS, EASE_LABELS } from '../../reviews/reviewHistory'
import { formatCount } from '../../utils/text/formatCount'
import { formatRelativeTime } from '../../utils/time/relativeTime'
import './cardStats.css'

const TALLEST_BAR_PX = 84
/**
 * Keyed by the very text that `formatDueTime` returns, so a changed wording there loses its colour
 * here. Other statuses get no `--tone` of their own.
 */
const STATUS_TONES = new Map([
  ['已到期', 'var(--amber)'],
  ['新卡', 'var(--primary)'],
])

/** How the user has rated one card so far. */
export function CardStats({ card, stats }: { card: Card; stats: CardRatingStats }) {
  const status = formatDueTime(card)
  // At least 1, so a card without reviews doesn't divide by zero.
  const most = Math.max(1, stats.again, stats.hard, stats.good, stats.easy)
  // Scales to the most frequent rating but keeps rare ones visible. With a highest count of 40, 20
  // gives 42 px, 1 gives 4 instead of 2, and 0 gives a 2 px stub.
  const barHeight = (count: number) =>
    count === 0 ? 2 : Math.max(4, Math.round((count / most) * TALLEST_BAR_PX))
  return (
    <div className="card-stats">
      <header>
        <h2 className="one-line" lang="en">
          {cardWordOf(card)}
        </h2>
        <span className="pill" style={{ '--tone': STATUS_TONES.get(status) } as CSSProperties}>
          {status}
        </span>
      </header>
      <div className="card-stats-figures">
        <p>
          <b className="t-figure" data-warning={stats.againRate > 0 ? '' : undefined}>
            {Math.round(stats.againRate * 100)}%
          </b>
          错误率
        </p>
        <p>
          <b className="t-figure">{formatCount(stats.total)}</b>
          次复习
        </p>
      </div>
      <ul className="card-stats-bars">
        {Object.entries(EASE_KEYS).map(([ease, rating]) => (
          <li key={rating} data-empty={stats[rating] === 0 ? '' : undefined}>
            <b className="num">{stats[rating]}</b>
            <i style={{ height: barHeight(stats[rating]), background: `var(--rate-${rating})` }} />
            {EASE_LABELS[Number(ease)]}
          </li>
        ))}
      </ul>
      <dl className="t-body">
        <dt>连续重来</dt>
        <dd data-warning={stats.consecutiveAgain > 0 ? '' : undefined}>{stats.consecutiveAgain}</dd>
        <dt>上次复习</dt>
        <dd>{formatRelativeTime(stats.lastReviewAt)}</dd>
      </dl>
    </div>
  )
}
