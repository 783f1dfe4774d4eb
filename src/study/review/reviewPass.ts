import { preloadCardMedia } from '../../cards/media/cardMedia'
import { type Card, db } from '../../db/database'
import { DIFFICULT_LIST_SIZE, getDifficultCardStats } from '../../reviews/difficultCards'
import { makeUndoEntry, type ReviewUndoEntry } from './reviewUndo'

export type ReviewAnswer = ReviewUndoEntry['kind']

/** A drill outside the schedule. It is over when `index` has passed the last card. */
export interface ReviewPass {
  cards: readonly Card[]
  index: number
  /** Takes back the last answer. */
  undo: ReviewUndoEntry | null
}

const DEFAULT_LIMIT = 20

export function parseReviewLimit(text: string | null): number {
  return text !== null && /^\d+$/.test(text) ? Number(text) : DEFAULT_LIMIT
}

/** The most difficult cards, with their sounds and pictures ready to be shown. */
export async function loadReviewCards(limit: number): Promise<Card[]> {
  const ranking = await getDifficultCardStats(Math.max(limit, DIFFICULT_LIST_SIZE))
  const stored = await db.cards.bulkGet(ranking.slice(0, limit).map(({ cardId }) => cardId))
  const cards = stored.filter((card) => card !== undefined)
  await preloadCardMedia(cards)
  return cards
}

/** "again" sends the card to the end and drops those already remembered; "remember" moves on. */
export function answerCard(
  { cards, index }: ReviewPass,
  kind: ReviewAnswer,
  dayKey: string,
): ReviewPass {
  const undo = makeUndoEntry(cards, index, kind, dayKey)
  return kind === 'again'
    ? { cards: [...cards.slice(index + 1), cards[index]!], index: 0, undo }
    : { cards, index: index + 1, undo }
}
