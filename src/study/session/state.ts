import { countEach, type DayCounters, dailyTargetOf, NOTHING_DONE } from '../../db/database'
import type { Card } from '../../db/schema'
import { EMPTY_FEED, type NewCardFeed } from './newCardFeed'

/** `rating` and `undoing` last as long as the database writes; nothing else may be rated then. */
type SessionPhase = 'starting' | 'failed' | 'studying' | 'rating' | 'undoing'

/** The whole state of a day's study; only the transitions make new versions of it. */
export interface StudySession {
  phase: SessionPhase
  /** Once a day or an error has been shown, the screen does not go back to its skeleton. */
  loaded: boolean
  loadError: unknown
  queue: readonly Card[]
  /** New cards that were read but have not entered the queue. */
  newCardPool: readonly Card[]
  feed: NewCardFeed
  targets: DayTargets
  counters: SessionCounters
  /** What of them the day's record holds; another tab may add to that record too. */
  savedCounters: SessionCounters
  timerDeadlines: TimerDeadlines
  /** Stays on screen until it is rated, whatever falls due meanwhile. */
  currentCard: Card | null
  isFlipped: boolean
  isComplete: boolean
  answerTime: AnswerTime
  undo: UndoRecord | null
  /** Grows with every rating taken back. */
  undoAudioNonce: number
  fillerEnabled: boolean
  /** The screen shows a filler card in place of the current one. */
  showsFiller: boolean
  paused: boolean
  lastActivityAt: number
  /** Rises with every reconciliation of the queue with the clock. */
  queueVersion: number
}

interface DayTargets {
  /** New cards that fit the day's time. */
  N_daily: number
  /** New cards a day as the user wants them; 0 or less leaves the number to `N_daily`. */
  cap: number
  /** New cards of the day, studied or still to be had. */
  totalNewAvailable: number
  /** Overdue cards that were moved to later days when this day began. */
  redistributedCount: number
}

/** The day's counters, stored with every rating. */
export interface SessionCounters extends DayCounters {
  /** Key of the day that the counts belong to. */
  sessionDate: string
}

/** Card id → when that learning card falls due. */
export type TimerDeadlines = Readonly<Record<number, number>>

export interface AnswerTime {
  /** Milliseconds spent on the current card. */
  elapsedMs: number
  /** Seconds of the last answers. */
  samples: readonly number[]
}

/** The last rating, as long as it can be taken back. */
interface UndoRecord {
  prevCard: Card
  revlogId: number
  ratedAt: number
  queueIndex: number
  timerDeadline: number | null
  sessionProgressDelta: number
  newTodayDelta: number
}

export const EMPTY_SESSION: StudySession = {
  phase: 'starting',
  loaded: false,
  loadError: null,
  queue: [],
  newCardPool: [],
  feed: EMPTY_FEED,
  targets: { N_daily: 0, cap: 0, totalNewAvailable: 0, redistributedCount: 0 },
  counters: newCounters(''),
  savedCounters: newCounters(''),
  timerDeadlines: {},
  currentCard: null,
  isFlipped: false,
  isComplete: false,
  answerTime: { elapsedMs: 0, samples: [] },
  undo: null,
  undoAudioNonce: 0,
  fillerEnabled: false,
  showsFiller: false,
  paused: false,
  lastActivityAt: 0,
  queueVersion: 0,
}

export function newCounters(sessionDate: string): SessionCounters {
  return { sessionDate, ...NOTHING_DONE }
}

/** `total` plus what `now` has gained since `before`. */
export function withGain(
  total: SessionCounters,
  now: SessionCounters,
  before: SessionCounters,
): SessionCounters {
  const gained = countEach((counter) =>
    Math.max(0, total[counter] + now[counter] - before[counter]),
  )
  return { sessionDate: total.sessionDate, ...gained }
}

/** The daily target, as far as there are cards for it. */
export function effectiveNewTarget(total: number, cap: number, N_daily: number): number {
  return total <= 0 ? 0 : Math.min(total, dailyTargetOf({ cap, N_daily }))
}
