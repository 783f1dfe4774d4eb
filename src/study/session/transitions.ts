import {
  type DailyStudyPlan,
  type DueCards,
  dailyTargetOf,
  isCardDue,
  schedulingFieldsOf,
} from '../../db/database'
import { type Card, CardType } from '../../db/schema'
import { dateKey } from '../../utils/time/days'
import {
  applyRatingToQueue,
  buildStudyQueue,
  chooseCurrentCard,
  insertNewCard,
  isLearningCard,
  revertRatingInQueue,
  SHORT_TERM_SECS,
  type TimerDeadline,
} from '../queueOrder'
import { DEFAULT_CARD_SECS } from '../tailFiller'
import { type NewCardFeed, openFeed } from './newCardFeed'
import type { StudySessionSnapshot } from './snapshot'
import {
  type AnswerTime,
  newCounters,
  type SessionCounters,
  type StudySession,
  type TimerDeadlines,
  withGain,
} from './state'

export const TIME_TICK_MS = 5000

/** The user counts as idle this long after the last touch or key. */
const IDLE_AFTER_MS = 60_000

/** At this size of the pool the next page of new cards is read. */
const LOW_POOL = 2

const MIN_ANSWERS = 3
const MAX_ANSWERS = 10

interface CardChoice {
  /** The card on screen has been rated and may give way. */
  justRated?: boolean
  /** The card that an undo has brought back. */
  forcedCardId?: number
}

/**
 * Brings the session in line with its queue and the clock: adds a new card when nothing else is
 * due, drops timers that have ended, chooses the current card and tells whether the day is
 * complete.
 */
export function reconcile(
  session: StudySession,
  now: number,
  { justRated = false, forcedCardId }: CardChoice = {},
): StudySession {
  const { queue, newCardPool } = withWaitingNewCard(session, now)
  const currentCard = chooseCurrentCard({
    queue,
    forcedCardId: forcedCardId ?? null,
    lastShownCard: session.currentCard,
    justRated,
    now,
  })
  const next: StudySession = {
    ...session,
    queue,
    newCardPool,
    currentCard,
    timerDeadlines: runningTimers(session.timerDeadlines, now),
    queueVersion: session.queueVersion + 1,
  }
  next.isComplete =
    !hasNewCardSupply(next) && !queue.some((card) => isLearningCard(card) || isCardDue(card, now))
  if (currentCard?.id !== session.currentCard?.id) {
    next.isFlipped = false
    next.answerTime = { ...session.answerTime, elapsedMs: 0 }
    // Time without a card doesn't count as study, but waiting for one is not idling.
    if (!session.currentCard) next.lastActivityAt = now
  }
  return next
}

/**
 * One due card alone, while the rest of the day is still being read: the first one, or the one that
 * was on screen when the session was left. Null without it.
 */
export function previewDay(
  session: StudySession,
  due: DueCards,
  left: StudySessionSnapshot | null,
  now: number,
): StudySession | null {
  const queue = buildStudyQueue(due.reviewCards, due.learningCards, [])
  const currentCard = queue.find(({ id }) => id === left?.currentCardId) ?? null
  if (left && !currentCard) return null
  const isFlipped = left?.isFlipped ?? false
  const preview = reconcile({ ...session, loaded: true, queue, currentCard, isFlipped }, now)
  return preview.currentCard && isCardDue(preview.currentCard, now) ? preview : null
}

/** Starts a day from its plan. The counters stay: they tell how many new cards are still wanted. */
export function openDay(
  session: StudySession,
  plan: DailyStudyPlan,
  newCardCount: number,
  now: number,
): StudySession {
  const { N_daily, redistributedCount, newCards } = plan
  const { cap } = session.targets
  const allowance = newCardsWanted(session, N_daily)
  const totalNewAvailable = session.counters.newLearned + newCardCount
  const queue = buildStudyQueue(plan.reviewCards, plan.learningCards, newCards.slice(0, allowance))
  return openQueue(
    {
      ...session,
      queue,
      newCardPool: newCards.slice(allowance),
      feed: openFeed(plan),
      targets: { cap, N_daily, totalNewAvailable, redistributedCount },
    },
    now,
  )
}

/**
 * Puts the day's cards back into the order of a session that was left, with the same one on screen,
 * face up or turned over.
 */
export function resumeQueue(
  session: StudySession,
  { queueIds, currentCardId, isFlipped }: StudySessionSnapshot,
  now: number,
): StudySession {
  const places = new Map(queueIds.map((id, place) => [id, place]))
  const placeOf = ({ id }: Card) => places.get(id) ?? queueIds.length
  const queue = session.queue.toSorted((a, b) => placeOf(a) - placeOf(b))
  const currentCard = queue.find(({ id }) => id === currentCardId) ?? null
  // The user may have turned over its preview.
  const isOpen = currentCard !== null && (isFlipped || session.isFlipped)
  return reconcile({ ...session, queue, currentCard, isFlipped: isOpen }, now)
}

/** How many new cards may still be learned today. */
export function newCardsWanted({ targets, counters }: StudySession, N_daily: number): number {
  return Math.max(0, dailyTargetOf({ cap: targets.cap, N_daily }) - counters.newLearned)
}

/** Starts studying a queue that was just built or brought back. */
function openQueue(session: StudySession, now: number): StudySession {
  return reconcile(
    {
      ...session,
      phase: 'studying',
      loaded: true,
      loadError: null,
      timerDeadlines: learningTimers(session.queue),
      undo: null,
    },
    now,
  )
}

/** A new day counts from zero, its first card lies face up, and yesterday's rating stands. */
export function enterDay(session: StudySession, now: number): StudySession {
  const today = dateKey(now)
  if (session.counters.sessionDate === today) return session
  const counters = newCounters(today)
  return { ...session, counters, savedCounters: counters, isFlipped: false, undo: null }
}

/** Takes over the day's record as it was stored when the session was saved as `written`. */
export function withSavedRecord(
  session: StudySession,
  written: StudySession,
  record: SessionCounters,
): StudySession {
  // Meanwhile the day may have ended, and study time has gone on.
  if (session.counters.sessionDate !== written.counters.sessionDate) return session
  const counters = withGain(record, session.counters, written.counters)
  return { ...session, counters, savedCounters: record }
}

interface Rating {
  /** The card as it was before. */
  card: Card
  updatedCard: Card
  revlogId: number
  now: number
}

export function applyRating(session: StudySession, rating: Rating): StudySession {
  const { card, updatedCard, revlogId, now } = rating
  const today = enterDay(session, now)
  const change = applyRatingToQueue({
    queue: session.queue,
    card,
    updatedCard,
    now,
    todayKey: dateKey(now),
    sessionDate: today.counters.sessionDate,
  })
  const { sessionProgressDelta, newTodayDelta } = change
  const next: StudySession = {
    ...today,
    phase: 'studying',
    queue: change.nextQueue,
    counters: withProgress(today.counters, sessionProgressDelta, newTodayDelta),
    timerDeadlines: withTimer(session.timerDeadlines, card.id, change.timer),
    isFlipped: false,
    answerTime: answered(session.answerTime),
    undo: {
      prevCard: card,
      revlogId,
      ratedAt: updatedCard.lastReviewAt,
      queueIndex: session.queue.findIndex(({ id }) => id === card.id),
      timerDeadline: session.timerDeadlines[card.id] ?? null,
      sessionProgressDelta,
      newTodayDelta,
    },
  }
  return reconcile(next, now, { justRated: true })
}

/** Takes the last rating back: its card is on screen again, face up. */
export function undoRating(session: StudySession, now: number): StudySession {
  const { undo } = session
  if (!undo) return session
  const { prevCard } = undo
  const change = revertRatingInQueue({ ...undo, queue: session.queue, now })
  const next: StudySession = {
    ...session,
    phase: 'studying',
    queue: change.nextQueue,
    counters: withProgress(session.counters, change.sessionProgressDelta, change.newTodayDelta),
    timerDeadlines: withTimer(session.timerDeadlines, prevCard.id, change.timer),
    isFlipped: false,
    undo: null,
    undoAudioNonce: session.undoAudioNonce + 1,
  }
  return reconcile(next, now, { forcedCardId: prevCard.id })
}

/** Counts five more seconds of study, unless the user has been idle for too long. */
export function addStudyTime(session: StudySession, now: number): StudySession {
  const { currentCard, counters, answerTime, paused, lastActivityAt, showsFiller } = session
  if (!currentCard || paused || now - lastActivityAt > IDLE_AFTER_MS) return session
  const seconds = TIME_TICK_MS / 1000
  const studyTime = counters.studyTime + seconds
  if (showsFiller) return { ...session, counters: { ...counters, studyTime } }
  const isFirstLearning = currentCard.type === CardType.New || currentCard.type === CardType.Learn
  const newCardTime = counters.newCardTime + (isFirstLearning ? seconds : 0)
  return {
    ...session,
    counters: { ...counters, studyTime, newCardTime },
    answerTime: { ...answerTime, elapsedMs: answerTime.elapsedMs + TIME_TICK_MS },
  }
}

/** Adds a page of new cards and takes over where the feed stands after it. */
export function withNewCards(
  session: StudySession,
  page: { cards: readonly Card[]; feed: NewCardFeed },
  now: number,
): StudySession {
  const known = new Set([...session.queue, ...session.newCardPool].map(({ id }) => id))
  const fresh = page.cards.filter(({ id }) => !known.has(id))
  return reconcile(
    { ...session, feed: page.feed, newCardPool: [...session.newCardPool, ...fresh] },
    now,
  )
}

/** Shows a card's new text wherever the session keeps the card; its schedule stays as it is here. */
export function withEditedCard(session: StudySession, edited: Card): StudySession {
  const update = (card: Card): Card =>
    card.id === edited.id ? { ...edited, ...schedulingFieldsOf(card) } : card
  const { currentCard, undo } = session
  return {
    ...session,
    queue: session.queue.map(update),
    newCardPool: session.newCardPool.map(update),
    currentCard: currentCard && update(currentCard),
    undo: undo && { ...undo, prevCard: update(undo.prevCard) },
  }
}

/** Whether the day can still bring new cards. */
export function hasNewCardSupply({ newCardPool, feed, counters, targets }: StudySession): boolean {
  const isUsedUp = newCardPool.length === 0 && feed.newCardBookId === null
  return !isUsedUp && counters.newLearned < dailyTargetOf(targets)
}

export function needsNewCardPage(session: StudySession): boolean {
  const { newCardPool, feed } = session
  return wantsNewCards(session) && newCardPool.length <= LOW_POOL && feed.newCardBookId !== null
}

/** Seconds that one card takes, once enough answers have been timed. */
export function averageAnswerSecs({ samples }: AnswerTime): number {
  if (samples.length < MIN_ANSWERS) return DEFAULT_CARD_SECS
  return samples.reduce((sum, secs) => sum + secs, 0) / samples.length
}

function wantsNewCards({ queue, counters, targets }: StudySession): boolean {
  return counters.newLearned + queue.filter(isNewCard).length < dailyTargetOf(targets)
}

/** One new card at a time, and only when nothing else is left to do. */
function withWaitingNewCard(session: StudySession, now: number) {
  const { queue, newCardPool } = session
  const [next, ...rest] = newCardPool
  const isWaitedFor =
    wantsNewCards(session) && !queue.some((card) => isNewCard(card) || isCardDue(card, now))
  return next && isWaitedFor
    ? { queue: insertNewCard(queue, next), newCardPool: rest }
    : { queue, newCardPool }
}

function isNewCard({ type }: Card): boolean {
  return type === CardType.New
}

function withProgress(
  counters: SessionCounters,
  progress: number,
  newToday: number,
): SessionCounters {
  return {
    ...counters,
    totalLearned: Math.max(0, counters.totalLearned + progress),
    newLearned: Math.max(0, counters.newLearned + newToday),
  }
}

function answered({ elapsedMs, samples }: AnswerTime): AnswerTime {
  const secs = elapsedMs / 1000
  return { elapsedMs: 0, samples: secs >= 1 ? [...samples, secs].slice(-MAX_ANSWERS) : samples }
}

/** A card knows its own due time, so a timer that was stored and is out of date can't come back. */
function learningTimers(queue: readonly Card[]): TimerDeadlines {
  const waiting = queue.filter(
    (card) => isLearningCard(card) && card.interval > 0 && card.interval < SHORT_TERM_SECS,
  )
  return Object.fromEntries(waiting.map(({ id, nextReviewAt }) => [id, nextReviewAt]))
}

function runningTimers(deadlines: TimerDeadlines, now: number): TimerDeadlines {
  return Object.fromEntries(Object.entries(deadlines).filter(([, deadline]) => deadline > now))
}

function withTimer(
  deadlines: TimerDeadlines,
  cardId: number,
  timer: TimerDeadline | null,
): TimerDeadlines {
  const { [cardId]: _, ...others } = deadlines
  return timer ? { ...others, [cardId]: timer.deadline } : others
}
