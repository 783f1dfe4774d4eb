import {
  type DayCounts,
  DELETED_STUDY_SETTINGS,
  dayRange,
  db,
  getDeletedStudy,
  getSettings,
  readingMsByDay,
  revlogWatermark,
  sumByDay,
} from '../../db/database'
import { createKeyedPrefetchCache } from '../../platform/prefetch/keyedPrefetchCache'
import { useCachedLiveValue } from '../../platform/prefetch/useCachedLiveValue'
import { countLearnedByDay } from '../../reviews/cardHistories'
import { addDays, dateKey, previousDateKey, startOfDay, zoneStamp } from '../../utils/time/days'
import { useTodayKey } from '../../utils/time/useTodayKey'

/** A streak day is one on which both the card goal and the reading goal were met. */
export interface StudyStreak {
  /** Ends today, or yesterday while today's goals are still open. */
  current: number
  longest: number
  /** Six days ago first, today last. */
  recent7: boolean[]
  todayActive: boolean
  todayProgress: DayProgress
}

interface DayProgress {
  cardsLearned: number
  readingMinutes: number
  streakComplete: boolean
}

export const STREAK_MIN_CARDS = 5
export const STREAK_MIN_READING_MINUTES = 5
const STREAK_LOOKBACK_DAYS = 365

/** The streak of the day whose key is asked for. */
export const studyStreakCache = createKeyedPrefetchCache({
  name: 'studyStreak',
  keyOf: (today: string) => today,
  // A day's reading time grows inside one row, which the watermark doesn't see.
  stampOf: async (today) => {
    const [watermark, sessions] = await Promise.all([
      streakWatermark(),
      db.readingSessions.where('dateKey').equals(today).toArray(),
    ])
    return `${watermark}:${readingMsByDay(sessions).get(today)}`
  },
  load: async () => {
    const [learned, deleted, sessions] = await Promise.all([
      countLearnedByDay(),
      getDeletedStudy(),
      db.readingSessions.toArray(),
    ])
    return computeStudyStreak(
      sumByDay(learned, deleted.learned),
      sumByDay(readingMsByDay(sessions), deleted.readingMs),
    )
  },
  ttlMs: Number.POSITIVE_INFINITY,
  maxSlots: 1,
})

/** @public */
export function getStudyStreak(): Promise<StudyStreak> {
  return studyStreakCache.getFresh(dateKey(Date.now()))
}

/** Follows reviews, reading and the date; without `enabled` only what is cached, or null. */
export function useStudyStreak(enabled = true): StudyStreak | null {
  return useCachedLiveValue(studyStreakCache, useTodayKey(), enabled)
}

export function computeStudyStreak(
  learnedByDay: DayCounts,
  readingByDay: DayCounts,
  now = Date.now(),
): StudyStreak {
  const progressOn = (day: string): DayProgress => {
    const cardsLearned = learnedByDay.get(day) ?? 0
    const readingMinutes = (readingByDay.get(day) ?? 0) / 60_000
    const streakComplete =
      cardsLearned >= STREAK_MIN_CARDS && readingMinutes >= STREAK_MIN_READING_MINUTES
    return { cardsLearned, readingMinutes, streakComplete }
  }
  const days = new Set([...learnedByDay.keys()].filter((day) => progressOn(day).streakComplete))
  const todayProgress = progressOn(dateKey(now))
  return {
    ...streakRuns(days, now),
    recent7: [6, 5, 4, 3, 2, 1, 0].map((daysAgo) => days.has(dayBefore(now, daysAgo))),
    todayActive: todayProgress.streakComplete,
    todayProgress,
  }
}

function streakRuns(days: ReadonlySet<string>, now: number) {
  const first = days.has(dateKey(now)) ? 0 : 1
  let daysAgo = first
  while (daysAgo < STREAK_LOOKBACK_DAYS && days.has(dayBefore(now, daysAgo))) daysAgo++

  let longest = 0
  let run = 0
  for (const day of [...days].sort()) {
    run = days.has(previousDateKey(dayRange(day).start)) ? run + 1 : 1
    longest = Math.max(longest, run)
  }
  return { current: daysAgo - first, longest }
}

function dayBefore(now: number, daysAgo: number): string {
  return dateKey(addDays(startOfDay(now), -daysAgo))
}

/**
 * The log's last id is part of it, since a rating taken back and given anew keeps the count. So is what
 * was deleted: a book that was read and then deleted leaves as many sessions as before.
 */
async function streakWatermark(): Promise<string> {
  const parts = await Promise.all([
    revlogWatermark(),
    db.readingSessions.count(),
    getSettings(Object.values(DELETED_STUDY_SETTINGS).map(({ key }) => key)),
    zoneStamp(),
  ])
  return parts.join(':')
}
