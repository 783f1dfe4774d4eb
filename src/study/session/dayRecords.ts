import {
  dateKey,
  getDailySession,
  getSetting,
  saveDailySession,
  saveRetentionStatsSnapshot,
} from '../../db/database'
import { type DayCounters, newCounters, type StudySession } from './state'

const DEFAULT_CARD_CAP = 30

/** New cards a day as set by the user; 0 when the app is to decide. */
export async function readDailyCardCap(): Promise<number> {
  const value = await getSetting('daily_card_cap')
  return value === null ? DEFAULT_CARD_CAP : Number.parseInt(value, 10) || 0
}

export async function readFillerEnabled(): Promise<boolean> {
  return (await getSetting('study_tail_filler_enabled').catch(() => null)) === 'true'
}

/** What was already done today. */
export async function readDayCounters(): Promise<DayCounters> {
  const today = dateKey(Date.now())
  const stored = await getDailySession()
  if (stored?.sessionDate !== today) return newCounters(today)
  const { sessionProgress, N_new_today, T_session, newCardTime } = stored
  return { sessionDate: today, sessionProgress, N_new_today, T_session, newCardTime }
}

export function saveSessionRecord(session: StudySession): Promise<void> {
  const { counters, targets, timerDeadlines } = session
  return saveDailySession(counters.sessionProgress, {
    sessionDate: counters.sessionDate,
    N_new_today: counters.N_new_today,
    T_session: counters.T_session,
    newCardTime: Math.round(counters.newCardTime),
    N_daily: targets.N_daily,
    T_target: targets.T_target,
    timerDeadlines,
  })
}

/** The figures that the statistics and the next days' budget rest on. */
export function saveStatistics({ counters }: StudySession): Promise<void> {
  return saveRetentionStatsSnapshot(
    counters.sessionProgress,
    counters.N_new_today,
    Math.round(counters.T_session),
    Math.round(counters.newCardTime),
  )
}
