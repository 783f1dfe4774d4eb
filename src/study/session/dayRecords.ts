import {
  dayRange,
  db,
  getDailySession,
  saveDailySession,
  saveRetentionStatsSnapshot,
} from '../../db/database'
import { dateKey } from '../../utils/time/days'
import { type DayCounters, newCounters, type StudySession, withGain } from './state'

/** What was already done today. */
export async function readDayCounters(): Promise<DayCounters> {
  const today = dateKey(Date.now())
  const stored = await getDailySession()
  if (stored?.sessionDate !== today) return newCounters(today)
  const { sessionProgress, N_new_today, T_session, newCardTime } = stored
  return { sessionDate: today, sessionProgress, N_new_today, T_session, newCardTime }
}

/**
 * Adds the session's gain to the day's record and returns the sum. The session's own numbers never
 * replace the record: another tab may have studied since they were read.
 */
export function saveSessionRecord(session: StudySession): Promise<DayCounters> {
  return db.transaction('rw', db.settings, async () => {
    const total = withGain(await readDayCounters(), session.counters, session.savedCounters)
    await saveDailySession(total.sessionProgress, {
      sessionDate: total.sessionDate,
      N_new_today: total.N_new_today,
      T_session: total.T_session,
      newCardTime: Math.round(total.newCardTime),
      timerDeadlines: session.timerDeadlines,
    })
    return total
  })
}

/** The figures that the statistics and the next days' budget rest on, under the day they belong to. */
export function saveStatistics({ counters }: StudySession): Promise<void> {
  return saveRetentionStatsSnapshot(
    counters.sessionProgress,
    counters.N_new_today,
    Math.round(counters.T_session),
    Math.round(counters.newCardTime),
    Math.min(Date.now(), dayRange(counters.sessionDate).end - 1),
  )
}
