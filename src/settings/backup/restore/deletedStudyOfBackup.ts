import {
  countByDay,
  countReviewDays,
  type DayCounts,
  DELETED_STUDY_SETTINGS,
  db,
  getDeletedReviewTimes,
  getDeletedStudy,
  type NewRecord,
  parseDeletedReviewTimes,
  type ReviewDayCounter,
  type RevlogEntry,
  readingMsByDay,
  replaceDeletedReviews,
  type SettingEntry,
  subtractByDay,
  sumByDay,
} from '../../../db/database'
import { SETTINGS } from '../../../db/settingKeys'
import type { JoinedLog } from './restoreCards'
import type { IdMap } from './restoreSteps'

type Log = NewRecord<RevlogEntry>[]

/** Reviews whose cards are deleted. */
interface DeletedReviews {
  counts: DayCounts
  /** Fewer than the counts where a former version deleted cards. */
  times: ReadonlySet<number>
}

const COUNTS = {
  reviews: (days: ReviewDayCounter) => days.countReviews(),
  learned: (days: ReviewDayCounter) => days.countLearned(),
}

/**
 * Joins what both devices know of reviews whose cards are deleted. By its time, one that came back or
 * that both have deleted counts once; of those without a time, any that came into the log may be one.
 */
export async function restoreDeletedReviews(
  settings: SettingEntry[],
  { stored, added }: JoinedLog,
  cardIds: IdMap,
): Promise<void> {
  const log = [...stored, ...added]
  const present = new Set(log.map(({ reviewAt }) => reviewAt))
  const knownCards = new Set(cardIds.values())
  const logThere = log.filter(({ cardId }) => knownCards.has(cardId))
  const deletedHere = await getDeletedStudy()
  for (const kind of ['reviews', 'learned'] as const) {
    const { key, parse } = DELETED_STUDY_SETTINGS[kind]
    const ours = {
      counts: deletedHere[kind],
      times: new Set(await getDeletedReviewTimes(kind)),
    }
    const countsThere = parse(settings.find((row) => row.key === key)?.value ?? '') ?? {}
    const theirs = {
      counts: new Map(Object.entries(countsThere)),
      times: new Set(parseDeletedReviewTimes(kind, settings)),
    }
    if (ours.counts.size + theirs.counts.size === 0) continue
    const undated = countUndated(ours, stored, log, COUNTS[kind])
    for (const [day, count] of countUndated(theirs, logThere, log, COUNTS[kind])) {
      undated.set(day, Math.max(undated.get(day) ?? 0, count))
    }
    const times = [...new Set([...ours.times, ...theirs.times])].filter(
      (time) => !present.has(time),
    )
    await replaceDeletedReviews(kind, sumByDay(countByDay(times), undated), times)
  }
}

/** What is left of the counts without the known times and without all else that came into the log. */
function countUndated(
  { counts, times }: DeletedReviews,
  formerLog: Log,
  log: Log,
  countEach: (days: ReviewDayCounter) => DayCounts,
): Map<string, number> {
  const undated = subtractByDay(counts, countByDay(times))
  if (undated.size === 0) return undated
  const countOthers = (reviews: Log) =>
    countEach(countReviewDays(reviews.filter(({ reviewAt }) => !times.has(reviewAt))))
  return subtractByDay(undated, subtractByDay(countOthers(log), countOthers(formerLog)))
}

/**
 * A backup sums up what was read in deleted books. Those that were deleted on the other device alone
 * still have their records here and would count twice, so the sum loses what belongs to books that the
 * backup lacks.
 */
export async function withoutReadingStillHere(
  rows: SettingEntry[],
  bookIds: IdMap,
): Promise<SettingEntry[]> {
  const { key, parse } = SETTINGS.deletedReadingTime
  if (!rows.some((row) => row.key === key)) return rows
  const knownBooks = new Set(bookIds.values())
  const sessions = await db.readingSessions.toArray()
  const stillHere = readingMsByDay(sessions.filter(({ bookId }) => !knownBooks.has(bookId)))
  return rows.map((row) => {
    if (row.key !== key) return row
    const theirs = new Map(Object.entries(parse(row.value) ?? {}))
    return { key, value: JSON.stringify(Object.fromEntries(subtractByDay(theirs, stillHere))) }
  })
}
