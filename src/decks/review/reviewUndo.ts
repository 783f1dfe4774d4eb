import type { Card } from '../../db/database'

/** What brings the last rated card of a custom review back; void on another day. */
export interface ReviewUndoEntry {
  kind: 'again' | 'remember'
  indexBefore: number
  cardId: number
  /** The cards before one that goes round again, since it leaves its place. */
  prefix: Card[]
  dateKey: string
}

/** Null when there is no card at that place. */
export function makeUndoEntry(
  queue: readonly Card[],
  index: number,
  kind: ReviewUndoEntry['kind'],
  dateKey: string,
): ReviewUndoEntry | null {
  const cardId = queue[index]?.id
  if (!cardId) return null
  const prefix = kind === 'again' ? queue.slice(0, index) : []
  return { kind, indexBefore: index, cardId, prefix, dateKey }
}

/** Where a rated card leaves the screen. */
export function swipeSide(isAgain: boolean): 'left' | 'right' {
  return isAgain ? 'left' : 'right'
}
