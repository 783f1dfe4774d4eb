import {
  createEmptyCard,
  type FSRS,
  type Card as FsrsCard,
  fsrs,
  type Grade,
  Rating,
  type RecordLogItem,
  S_MIN,
  State,
} from 'ts-fsrs'
import { dueTimeAfter } from '../days'
import {
  type Card,
  CardQueue,
  CardType,
  type NewRecord,
  type RevlogEntry,
  type SchedulingFields,
  SEC_PER_DAY,
} from '../records'

const REQUEST_RETENTION = 0.9

/** What the rating buttons store as ease; an unknown ease counts as Good. */
const EASE_TO_RATING: Readonly<Record<number, Grade>> = {
  0: Rating.Again,
  2: Rating.Hard,
  3: Rating.Good,
  5: Rating.Easy,
}

interface RatingResult {
  cardUpdates: SchedulingFields
  revlogEntry: NewRecord<RevlogEntry>
}

/** Seconds until a card falls due again, for each rating. */
interface IntervalPreview {
  again: number
  hard: number
  good: number
  easy: number
}

function createReviewScheduler(): FSRS {
  return fsrs({
    request_retention: REQUEST_RETENTION,
    learning_steps: ['1m', '10m'],
    relearning_steps: ['5m'],
    enable_fuzz: false,
    enable_short_term: true,
  })
}

/**
 * The scheduler counts days by the dates of Greenwich. So it is given the user's own clock, as if
 * that stood in Greenwich.
 */
function localClock(time: number): Date {
  return new Date(time - new Date(time).getTimezoneOffset() * 60_000)
}

/** A card without a memory state is scheduled like a new one, whatever its type. */
function toFsrsCard(card: Card, now: number): FsrsCard {
  if (card.type === CardType.New || card.stability === 0) return createEmptyCard(localClock(now))
  const { nextReviewAt, interval } = card
  // The clock may have been ahead at the last rating; the scheduler refuses a time before it.
  const lastReviewAt = Math.min(card.lastReviewAt, now)
  return {
    due: localClock(nextReviewAt > 0 ? nextReviewAt : now),
    // Cards of the first version with an interval of a minute have less than the scheduler takes.
    stability: Math.max(card.stability, S_MIN),
    difficulty: card.difficulty,
    elapsed_days: lastReviewAt > 0 ? (now - lastReviewAt) / (SEC_PER_DAY * 1000) : 0,
    scheduled_days: interval > 0 ? interval / SEC_PER_DAY : 0,
    reps: card.repetitions,
    lapses: card.lapses,
    learning_steps: card.type === CardType.Review ? 0 : card.learnStep,
    state: stateOf(card.type),
    last_review: lastReviewAt > 0 ? localClock(lastReviewAt) : undefined,
  }
}

/** The card's new scheduling fields; `card` is the card before the rating. */
function fromFsrsCard(fsrsCard: FsrsCard, card: Card, now: number): SchedulingFields {
  const interval = secondsUntil(fsrsCard, now)
  return {
    ...placeOf(fsrsCard),
    interval,
    repetitions: fsrsCard.reps,
    lapses: fsrsCard.lapses,
    stability: fsrsCard.stability,
    difficulty: fsrsCard.difficulty,
    learnStep: fsrsCard.learning_steps,
    easeFactor: card.easeFactor,
    originalInterval: card.originalInterval,
    lastReviewAt: now,
    nextReviewAt: dueTimeAfter(interval, now),
  }
}

/** What a rating makes of a card, and the entry that the review log gets. */
export function scheduleReview(card: Card, ease: number, now = Date.now()): RatingResult {
  const outcomes = outcomesOf(card, now)
  const cardUpdates = fromFsrsCard(outcomes[EASE_TO_RATING[ease] ?? Rating.Good].card, card, now)
  return {
    cardUpdates,
    revlogEntry: {
      cardId: card.id,
      ease,
      interval: cardUpdates.interval,
      lastInterval: card.interval,
      easeFactor: card.easeFactor,
      reviewAt: now,
    },
  }
}

export function previewIntervals(card: Card, now = Date.now()): IntervalPreview {
  const outcomes = outcomesOf(card, now)
  const secondsAfter = (rating: Grade) => secondsUntil(outcomes[rating].card, now)
  return {
    again: secondsAfter(Rating.Again),
    hard: secondsAfter(Rating.Hard),
    good: secondsAfter(Rating.Good),
    easy: secondsAfter(Rating.Easy),
  }
}

/** A short label such as "10m", "3d" or "1.5mo". */
export function formatInterval(seconds: number): string {
  if (seconds < 0) return '挂起'
  if (seconds === 0) return '新卡'
  if (seconds < 3600) return `${Math.max(1, Math.round(seconds / 60))}m`
  if (seconds < SEC_PER_DAY) return `${Math.round(seconds / 3600)}h`
  const days = seconds / SEC_PER_DAY
  if (days < 30) return `${Math.round(days)}d`
  return days < 365 ? `${(days / 30).toFixed(1)}mo` : `${(days / 365).toFixed(1)}y`
}

function outcomesOf(card: Card, now: number): Record<Grade, RecordLogItem> {
  return createReviewScheduler().repeat(toFsrsCard(card, now), localClock(now))
}

function secondsUntil({ due }: FsrsCard, now: number): number {
  return Math.round((due.getTime() - localClock(now).getTime()) / 1000)
}

function stateOf(type: CardType): State {
  if (type === CardType.Learn) return State.Learning
  return type === CardType.Relearn ? State.Relearning : State.Review
}

function placeOf({ state, learning_steps }: FsrsCard): Pick<Card, 'type' | 'queue'> {
  if (state === State.New) return { type: CardType.New, queue: CardQueue.New }
  if (state === State.Relearning) return { type: CardType.Relearn, queue: CardQueue.Learn }
  const isLearning = state === State.Learning || learning_steps > 0
  return isLearning
    ? { type: CardType.Learn, queue: CardQueue.Learn }
    : { type: CardType.Review, queue: CardQueue.Review }
}
