import {
  countEach,
  dayRange,
  db,
  getDailySession,
  saveDailySession,
  saveRetentionStatsSnapshot,
} from '../../db/database'
import { dateKey } from '../../utils/time/days'
import { newCounters, type SessionCounters, type StudySession, withGain } from './state'

/** What was already done today. */
export async function readDayCounters(): Promise<SessionCounters> {
  const today = dateKey(Date.now())
  const stored = await getDailySession()
  if (stored?.sessionDate !== today) return newCounters(today)
  return { sessionDate: today, ...countEach((counter) => stored[counter]) }
}

/**
 * Adds the session's gain to the day's record and returns the sum. The session's own numbers never
 * replace the record: another tab may have studied since they were read.
 */
export function saveSessionRecord(session: StudySession): Promise<SessionCounters> {
  return db.transaction('rw', db.settings, async () => {
    const total = withGain(await readDayCounters(), session.counters, session.savedCounters)
    await saveDailySession({ ...total, timerDeadlines: session.timerDeadlines })
    return total
  })
}

/** The figures that the statistics and the next days' budget rest on, under the day they belong to. */
export function saveStatistics({ counters }: StudySession): Promise<void> {
  return saveRetentionStatsSnapshot(
    counters,
    Math.min(Date.now(), dayRange(counters.sessionDate).end - 1),
  )
}
