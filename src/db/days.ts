import { addDays, dateKey, startOfDay } from '../utils/time/days'
import { type Card, CardQueue, CardType, type RevlogEntry, SEC_PER_DAY } from './schema'

/** From when an interval counts as mastered, by the least ease of the rating that gave it. */
const MASTERED_MIN_SECS = [
  { ease: 5, interval: 30 * SEC_PER_DAY },
  { ease: 3, interval: 60 * SEC_PER_DAY },
  { ease: 2, interval: 90 * SEC_PER_DAY },
]

/** From the day's local midnight to the next one, which is outside. */
export function dayRange(key: string): { start: number; end: number } {
  const [year = Number.NaN, month = Number.NaN, day = Number.NaN] = key.split('-').map(Number)
  return {
    start: new Date(year, month - 1, day).getTime(),
    end: new Date(year, month - 1, day + 1).getTime(),
  }
}

export function dayRangeFromKey(key: string): [start: number, end: number] {
  const { start, end } = dayRange(key)
  return [start, end]
}

export function todayRange(now = Date.now()): { start: number; end: number } {
  return dayRange(dateKey(now))
}

type DueFields = Pick<Card, 'type' | 'queue' | 'nextReviewAt'>

/** A card that was put away for good, such as a mastered one, which is hidden instead of being deleted. */
export function isSuspended({ nextReviewAt }: Pick<Card, 'nextReviewAt'>): boolean {
  return nextReviewAt === -1
}

/** Learning cards wait for their minute, review cards for their day. */
export function isCardDue(card: DueFields, now = Date.now()): boolean {
  const { type, queue, nextReviewAt } = card
  if (isSuspended(card)) return false
  if (type === CardType.New && queue === CardQueue.New) return true
  if (isLearningCard({ type })) return nextReviewAt <= now
  if (type === CardType.Review && queue === CardQueue.Review) {
    return startOfDay(nextReviewAt) <= startOfDay(now)
  }
  return false
}

/** Whether a review card falls due tomorrow. */
export function isDueSoon(card: DueFields, now = Date.now()): boolean {
  const { type, queue, nextReviewAt } = card
  if (type !== CardType.Review || queue !== CardQueue.Review) return false
  if (isSuspended(card) || nextReviewAt === 0) return false
  return dateKey(nextReviewAt) === dateKey(addDays(startOfDay(now), 1))
}

export function formatDueTime(card: DueFields, now = Date.now()): string {
  if (isSuspended(card)) return '挂起'
  if (card.nextReviewAt === 0) return '新卡'
  if (card.type === CardType.New && card.queue === CardQueue.New) return '新卡'
  return isCardDue(card, now) ? '已到期' : dateKey(card.nextReviewAt)
}

/**
 * When a card falls due whose last review gave it this interval, in seconds. Whole days end at the same
 * time of the clock, however long they are when the clocks change.
 */
export function dueTimeAfter(interval: number, reviewedAt: number): number {
  return interval < SEC_PER_DAY
    ? reviewedAt + interval * 1000
    : addDays(reviewedAt, interval / SEC_PER_DAY)
}

type OrderFields = Pick<Card, 'type' | 'learnStep' | 'nextReviewAt'>

/** Compares two due cards: learning cards first, then new ones, then reviews. */
export function sortDueCards(a: OrderFields, b: OrderFields): number {
  return dueRank(a) - dueRank(b) || a.nextReviewAt - b.nextReviewAt
}

function dueRank(card: OrderFields): number {
  if (isLearningCard(card)) return 0
  if (card.type === CardType.New) return card.learnStep === -1 ? 1 : 2
  return 3
}

export function isLearningCard({ type }: Pick<Card, 'type'>): boolean {
  return type === CardType.Learn || type === CardType.Relearn
}

/** Whether a rating shows that the card's word is known for good. */
export function isMasteredRevlog(
  log: Pick<RevlogEntry, 'ease' | 'interval'> | null | undefined,
): boolean {
  if (!log) return false
  return MASTERED_MIN_SECS.some(
    ({ ease, interval }) => log.ease >= ease && log.interval >= interval,
  )
}
