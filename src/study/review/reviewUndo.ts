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

/** The pass as it was before the answer; not `restored` when the card has left it. */
export function applyUndoEntry(
  queue: readonly Card[],
  { kind, indexBefore, cardId, prefix }: ReviewUndoEntry,
): { cards: readonly Card[]; index: number; restored: boolean } {
  if (kind === 'remember') return { cards: queue, index: indexBefore, restored: true }
  const card = queue.find(({ id }) => id === cardId)
  const cards = card ? [...prefix, card, ...queue.filter((other) => other !== card)] : queue
  const index = Math.min(indexBefore, Math.max(0, cards.length - 1))
  return { cards, index, restored: card !== undefined }
}
