import {
  countReviewDays,
  type DayCounts,
  db,
  getDeletedStudy,
  type NewRecord,
  type RevlogEntry,
  readingMsByDay,
  readSetting,
  type SettingEntry,
  subtractByDay,
  sumByDay,
  writeSetting,
} from '../../../db/database'
import { SETTINGS } from '../../../db/settingKeys'
import type { IdMap } from './restoreSteps'

/** Reviews whose cards are deleted. */
interface DeletedReviews {
  counts: DayCounts
  /** Fewer than the counts where a former version deleted cards. */
  times: ReadonlySet<number>
}

/**
 * Joins what both devices know of reviews whose cards are deleted. By its time, one that came back or
 * that both have deleted counts once; of those without a time, any that is in the log may be one.
 */
export async function restoreDeletedReviews(
  settings: SettingEntry[],
  added: NewRecord<RevlogEntry>[],
  cardIds: IdMap,
): Promise<void> {
  const textOf = (key: string) => settings.find((row) => row.key === key)?.value ?? ''
  const { deletedReviews, deletedReviewTimes } = SETTINGS
  const ours: DeletedReviews = {
    counts: (await getDeletedStudy()).reviews,
    times: new Set(await readSetting(deletedReviewTimes)),
  }
  const theirs: DeletedReviews = {
    counts: new Map(Object.entries(deletedReviews.parse(textOf(deletedReviews.key)) ?? {})),
    times: new Set(deletedReviewTimes.parse(textOf(deletedReviewTimes.key))),
  }
  if (ours.counts.size + theirs.counts.size === 0) return

  const log = await db.revlogs.toArray()
  const knownCards = new Set(cardIds.values())
  const deletedThere = log.filter(({ cardId }) => !knownCards.has(cardId))
  const undated = withoutTimes(ours, added)
  for (const [day, count] of withoutTimes(theirs, deletedThere)) {
    undated.set(day, Math.max(undated.get(day) ?? 0, count))
  }
  const present = new Set(log.map(({ reviewAt }) => reviewAt))
  const times = [...new Set([...ours.times, ...theirs.times])].filter((time) => !present.has(time))
  await writeSetting(deletedReviews, Object.fromEntries(sumByDay(countTimes(times), undated)))
  await writeSetting(deletedReviewTimes, times)
}

/** What is left of the counts without the known times and without other reviews that are still there. */
function withoutTimes({ counts, times }: DeletedReviews, present: NewRecord<RevlogEntry>[]) {
  const others = present.filter(({ reviewAt }) => !times.has(reviewAt))
  const undated = subtractByDay(counts, countTimes(times))
  return subtractByDay(undated, countReviewDays(others).countReviews())
}

function countTimes(times: Iterable<number>): DayCounts {
  const reviews = Array.from(times, (reviewAt) => ({ reviewAt, cardId: 0, interval: 0 }))
  return countReviewDays(reviews).countReviews()
}

/**
 * A backup sums up what was learned with deleted cards and read in deleted books. Those that were
 * deleted on the other device alone still have their records here and would count twice, so the sums
 * lose what belongs to cards and books that the backup lacks.
 */
export async function withoutStudyStillHere(
  rows: SettingEntry[],
  cardIds: IdMap,
  bookIds: IdMap,
): Promise<SettingEntry[]> {
  const { deletedLearnedCards, deletedReadingTime } = SETTINGS
  const keys = [deletedLearnedCards.key, deletedReadingTime.key]
  if (!rows.some(({ key }) => keys.includes(key))) return rows

  const [knownCards, knownBooks] = [new Set(cardIds.values()), new Set(bookIds.values())]
  const reviews = await db.revlogs.filter(({ cardId }) => !knownCards.has(cardId)).toArray()
  const sessions = await db.readingSessions
    .filter(({ bookId }) => !knownBooks.has(bookId))
    .toArray()
  const stillHere = new Map([
    [deletedLearnedCards.key, countReviewDays(reviews).countLearned()],
    [deletedReadingTime.key, readingMsByDay(sessions)],
  ])
  return rows.map((row) => {
    const counts = stillHere.get(row.key)
    if (!counts) return row
    const theirs = new Map(Object.entries(deletedLearnedCards.parse(row.value) ?? {}))
    return { ...row, value: JSON.stringify(Object.fromEntries(subtractByDay(theirs, counts))) }
  })
}
