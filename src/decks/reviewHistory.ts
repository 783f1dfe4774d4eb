import type { CardDetail } from '../db/database'
import type { RatingCounts } from './difficulty'

type ReviewHistory = CardDetail['history']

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

export const EMPTY_HISTORY: ReviewHistory = []

const SHORT_HISTORY = 60

/** A long history shows its latest reviews until the user wants them all. */
export function collapseHistory<Review>(
  history: Review[],
  expanded: boolean,
): { list: Review[]; collapsed: boolean } {
  const collapsed = history.length > SHORT_HISTORY && !expanded
  return { list: collapsed ? history.slice(-SHORT_HISTORY) : history, collapsed }
}
