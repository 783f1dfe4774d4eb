import type { CardDetail } from '../db/database'
import { formatChineseDate } from '../utils/time/dateText'
import { daysBetween } from '../utils/time/days'
import type { RatingCounts } from './difficulty'

export interface ReviewHistoryView {
  total: number
  /** Empty without reviews. */
  firstDate: string
  lastDate: string
  /** One per review, oldest first; the day of the first one is day 1. */
  chips: { key: string; day: number; tone: keyof RatingCounts | 'unknown'; text: string }[]
  overdueDays: number | null
}

export const EASE_LABELS: Readonly<Record<number, string>> = {
  0: '重来',
  2: '困难',
  3: '良好',
  5: '简单',
}

/** Under which name a rating is counted and coloured. */
export const EASE_KEYS: Readonly<Record<number, keyof RatingCounts>> = {
  0: 'again',
  2: 'hard',
  3: 'good',
  5: 'easy',
}

const SHORT_HISTORY = 60

export function buildReviewHistoryView(
  history: CardDetail['history'],
  nextReviewAt: number,
  now: number,
): ReviewHistoryView {
  const [first, last] = [history[0], history.at(-1)]
  const daysLate = nextReviewAt > 0 ? daysBetween(nextReviewAt, now) : 0
  return {
    total: history.length,
    firstDate: first ? formatChineseDate(first.reviewAt) : '',
    lastDate: last ? formatChineseDate(last.reviewAt) : '',
    chips: history.map(({ id, reviewAt, ease }) => {
      const day = daysBetween(first!.reviewAt, reviewAt) + 1
      const text = `D${day}@${EASE_LABELS[ease] ?? '—'}`
      return { key: `r${id}`, day, tone: EASE_KEYS[ease] ?? 'unknown', text }
    }),
    overdueDays: daysLate > 0 ? daysLate : null,
  }
}

/** A long history shows its latest reviews until the user wants them all. */
export function collapseHistory<Review>(
  history: Review[],
  expanded: boolean,
): { list: Review[]; collapsed: boolean } {
  const collapsed = history.length > SHORT_HISTORY && !expanded
  return { list: collapsed ? history.slice(-SHORT_HISTORY) : history, collapsed }
}
