import { parseJsonRecord } from '../../utils/json'
import { dateKey } from '../../utils/time/days'
import { db } from '../schema'
import { SETTINGS } from '../settingKeys'
import { getSetting, setSetting } from '../settings'

/** Counters and timers of the day's study, so that a session left can go on the same day. */
interface StudySessionState {
  sessionProgress: number
  N_daily: number
  N_new_today: number
  /** Seconds, as are the next two. */
  T_session: number
  T_target: number
  newCardTime: number
  /** When each pending learning card falls due, by card id. */
  timerDeadlines?: Record<string, number>
  sessionDate: string
}

type SessionFields = { [Field in keyof StudySessionState]?: StudySessionState[Field] | null }

/** Updates today's record; what is not given stays as stored. */
export function saveDailySession(
  sessionProgress?: number | null,
  fields: Omit<SessionFields, 'sessionProgress'> = {},
): Promise<void> {
  return db.transaction('rw', db.settings, async () => {
    const key = todaysKey()
    const stored = parseJsonRecord(await getSetting(key)) ?? {}
    await setSetting(key, JSON.stringify(mergeSession({ ...fields, sessionProgress }, stored)))
  })
}

/** Today's record; an unreadable one is removed, so the day starts from zero. */
export async function getDailySession(): Promise<StudySessionState | null> {
  const key = todaysKey()
  const text = await getSetting(key)
  if (text === null) return null
  const stored = parseJsonRecord(text)
  if (stored) return mergeSession(stored, {})
  const damaged = db.settings.where('key').equals(key)
  await damaged.and(({ value }) => value === text).delete()
  return null
}

/** As `getDailySession`, but it only reads, and a record that was counted on another day is none. */
export async function readTodaysSession(): Promise<StudySessionState | null> {
  const stored = parseJsonRecord(await getSetting(todaysKey()))
  return stored?.sessionDate === dateKey(Date.now()) ? mergeSession(stored, {}) : null
}

function todaysKey(): string {
  return SETTINGS.dailySession.key + dateKey(Date.now())
}

function mergeSession(fields: SessionFields, stored: SessionFields): StudySessionState {
  const timerDeadlines = fields.timerDeadlines ?? stored.timerDeadlines
  return {
    sessionProgress: fields.sessionProgress ?? stored.sessionProgress ?? 0,
    N_daily: fields.N_daily ?? stored.N_daily ?? 0,
    N_new_today: fields.N_new_today ?? stored.N_new_today ?? 0,
    T_session: fields.T_session ?? stored.T_session ?? 0,
    T_target: fields.T_target ?? stored.T_target ?? 0,
    newCardTime: fields.newCardTime ?? stored.newCardTime ?? 0,
    ...(timerDeadlines && { timerDeadlines }),
    sessionDate: fields.sessionDate ?? stored.sessionDate ?? '',
  }
}
