import { numberOrZero, parseJsonRecord, textOrEmpty } from '../../utils/json'
import { dateKey } from '../../utils/time/days'
import { db } from '../schema'
import { SETTINGS } from '../settingKeys'
import { getSetting, setSetting } from '../settings'
import { countEach, type DayCounters } from './dayCounters'

/** Counters and timers of the day's study, so that a session left can go on the same day. */
interface StudySessionState extends DayCounters {
  /** New cards that fit the day's time. */
  N_daily: number
  /** The day's time in seconds. */
  T_target: number
  /** When each pending learning card falls due, by card id. */
  timerDeadlines?: Record<string, number>
  sessionDate: string
}

/** The record's own names for the counters, which former versions gave them. */
const STORED_NAMES: Record<keyof DayCounters, string> = {
  totalLearned: 'sessionProgress',
  newLearned: 'N_new_today',
  studyTime: 'T_session',
  newCardTime: 'newCardTime',
}

/** Updates today's record; what is not given stays as stored. */
export function saveDailySession(changes: Partial<StudySessionState>): Promise<void> {
  return db.transaction('rw', db.settings, async () => {
    const key = todaysKey()
    const stored = parseSession(parseJsonRecord(await getSetting(key)) ?? {})
    await setSetting(key, serializeSession({ ...stored, ...changes }))
  })
}

/** Today's record; an unreadable one is removed, so the day starts from zero. */
export async function getDailySession(): Promise<StudySessionState | null> {
  const key = todaysKey()
  const text = await getSetting(key)
  if (text === null) return null
  const stored = parseJsonRecord(text)
  if (stored) return parseSession(stored)
  const damaged = db.settings.where('key').equals(key)
  await damaged.and(({ value }) => value === text).delete()
  return null
}

/** As `getDailySession`, but it only reads, and a record that was counted on another day is none. */
export async function readTodaysSession(): Promise<StudySessionState | null> {
  const stored = parseJsonRecord(await getSetting(todaysKey()))
  return stored?.sessionDate === dateKey(Date.now()) ? parseSession(stored) : null
}

function todaysKey(): string {
  return SETTINGS.dailySession.key + dateKey(Date.now())
}

function parseSession(stored: Record<string, unknown>): StudySessionState {
  const timerDeadlines = stored.timerDeadlines as StudySessionState['timerDeadlines']
  return {
    ...countEach((counter) => numberOrZero(stored[STORED_NAMES[counter]])),
    N_daily: numberOrZero(stored.N_daily),
    T_target: numberOrZero(stored.T_target),
    ...(timerDeadlines && { timerDeadlines }),
    sessionDate: textOrEmpty(stored.sessionDate),
  }
}

function serializeSession(session: StudySessionState): string {
  const fields = Object.entries(session).map(([name, value]) => [
    name in STORED_NAMES ? STORED_NAMES[name as keyof DayCounters] : name,
    value,
  ])
  return JSON.stringify(Object.fromEntries(fields))
}
