import { isCardDue, isLearningCard } from '../db/days'
import { type Card, CardType, SEC_PER_DAY } from '../db/schema'

export { isLearningCard }

/** Learning cards that come back within this time stand at the front of a new queue and get a timer. */
export const SHORT_TERM_SECS = 3600

/** With nothing due, a learning card may be shown this long before its time. */
const LEARN_AHEAD_SECS = 1200

export interface TimerDeadline {
  cardId: number
  /** Milliseconds since the epoch. */
  deadline: number
}

/** What a rating, or taking it back, does to the queue and the day's counters. */
interface QueueChange {
  nextQueue: Card[]
  timer: TimerDeadline | null
  sessionProgressDelta: number
  newTodayDelta: number
}

interface RatedQueueChange extends QueueChange {
  /** The rated card was new and the counters still belong to an earlier day. */
  crossedMidnight: boolean
}

function learningCardsByDue(queue: readonly Card[]): Card[] {
  return queue.filter(isLearningCard).sort(byDueTime)
}

function nonLearningCards(queue: readonly Card[]): Card[] {
  return queue.filter((card) => !isLearningCard(card))
}

/** All of `base` and `extra` in one list, each in its own order, `extra` spread evenly. */
export function interleaveEvenly<T>(base: readonly T[], extra: readonly T[]): T[] {
  if (base.length === 0) return [...extra]
  const merged: T[] = []
  let error = 0
  let taken = 0
  for (const item of base) {
    while (taken < extra.length && error >= extra.length) {
      merged.push(extra[taken++]!)
      error -= base.length
    }
    merged.push(item)
    error += extra.length
  }
  return merged.concat(extra.slice(taken))
}

/** The day's first queue: short learning steps, then reviews and new cards mixed, then long steps. */
export function buildStudyQueue(
  reviewCards: readonly Card[],
  learningCards: readonly Card[],
  newCards: readonly Card[],
): Card[] {
  const learning = [...learningCards].sort(byDueTime)
  return [
    ...learning.filter((card) => card.interval < SHORT_TERM_SECS),
    ...interleaveEvenly(reviewCards, newCards),
    ...learning.filter((card) => card.interval >= SHORT_TERM_SECS),
  ]
}

/** Places one more new card; learning cards keep their places, the others are mixed afresh. */
export function insertNewCard(queue: readonly Card[], newCard: Card): Card[] {
  const others = nonLearningCards(queue)
  if (others.length === 0) return [...queue, newCard]
  const mixed = interleaveEvenly(
    others.filter((card) => card.type !== CardType.New),
    [...others.filter((card) => card.type === CardType.New), newCard],
  )

  const next: Card[] = []
  let taken = 0
  for (const card of queue) {
    if (isLearningCard(card)) {
      next.push(card)
      continue
    }
    // The new card has no slot of its own: it shares the one of the card that follows it.
    if (mixed[taken] === newCard) next.push(mixed[taken++]!)
    next.push(mixed[taken++]!)
  }
  return next.concat(mixed.slice(taken))
}

export function applyRatingToQueue(rating: {
  queue: readonly Card[]
  /** The card as it was before the rating. */
  card: Card
  updatedCard: Card
  now: number
  todayKey: string
  sessionDate: string
  shortTermSecs?: number
}): RatedQueueChange {
  const { queue, card, updatedCard, now, shortTermSecs = SHORT_TERM_SECS } = rating
  const nextQueue = queue.filter((queued) => queued.id !== card.id)
  const staysToday = updatedCard.interval < SEC_PER_DAY
  if (staysToday) nextQueue.push(updatedCard)
  const needsTimer = staysToday && updatedCard.interval < shortTermSecs
  const wasNew = card.type === CardType.New
  return {
    nextQueue,
    timer: needsTimer ? { cardId: card.id, deadline: now + updatedCard.interval * 1000 } : null,
    sessionProgressDelta: staysToday ? 0 : 1,
    newTodayDelta: wasNew ? 1 : 0,
    crossedMidnight: wasNew && rating.todayKey !== rating.sessionDate,
  }
}

export function revertRatingInQueue(undo: {
  queue: readonly Card[]
  prevCard: Card
  queueIndex: number
  timerDeadline: number | null
  now: number
  sessionProgressDelta: number
  newTodayDelta: number
}): QueueChange {
  const { prevCard, timerDeadline, now } = undo
  const nextQueue = undo.queue.filter((queued) => queued.id !== prevCard.id)
  nextQueue.splice(Math.max(0, undo.queueIndex), 0, prevCard)
  const timerStillRuns = timerDeadline !== null && timerDeadline > now
  return {
    nextQueue,
    timer: timerStillRuns ? { cardId: prevCard.id, deadline: timerDeadline } : null,
    sessionProgressDelta: undo.sessionProgressDelta > 0 ? -undo.sessionProgressDelta : 0,
    newTodayDelta: undo.newTodayDelta > 0 ? -undo.newTodayDelta : 0,
  }
}

/**
 * The card to study now. One on screen stays until it is rated, here or in another tab, whatever
 * falls due meanwhile.
 */
export function chooseCurrentCard(choice: {
  queue: readonly Card[]
  /** The card that an undo has brought back. */
  forcedCardId: number | null
  lastShownCard: Card | null
  justRated: boolean
  now: number
}): Card | null {
  const { queue, forcedCardId, lastShownCard, justRated, now } = choice
  const isUnratedOnScreen = ({ id, lastReviewAt }: Card) =>
    !justRated && id === lastShownCard?.id && lastReviewAt === lastShownCard.lastReviewAt
  const kept = queue.find(({ id }) => id === forcedCardId) ?? queue.find(isUnratedOnScreen)
  if (kept) return kept

  const learning = learningCardsByDue(queue)
  const aheadUntil = now + LEARN_AHEAD_SECS * 1000
  return (
    learning.find((card) => isCardDue(card, now)) ??
    queue.find((card) => !isLearningCard(card) && isCardDue(card, now)) ??
    learning.find((card) => card.nextReviewAt <= aheadUntil) ??
    null
  )
}

type DisplayKind = 'due' | 'filler' | 'lookahead' | 'none'

interface DisplayChoice {
  card: Card | null
  kind: DisplayKind
}

export function pickDisplayCard(candidates: {
  dueCard?: Card | null
  fillerCard?: Card | null
  lookaheadCard?: Card | null
}): DisplayChoice {
  const { dueCard, fillerCard, lookaheadCard } = candidates
  if (dueCard) return { card: dueCard, kind: 'due' }
  if (fillerCard) return { card: fillerCard, kind: 'filler' }
  if (lookaheadCard) return { card: lookaheadCard, kind: 'lookahead' }
  return { card: null, kind: 'none' }
}

function byDueTime(a: Card, b: Card): number {
  return a.nextReviewAt - b.nextReviewAt
}
