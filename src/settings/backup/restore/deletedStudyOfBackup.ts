import {
  type DayCounts,
  db,
  ReviewDayCounter,
  readingMsByDay,
  type SettingEntry,
  subtractByDay,
} from '../../../db/database'
import { SETTINGS, type Setting, settingOfKey } from '../../../db/settingKeys'
import type { IdMap } from './restoreSteps'

const DELETED_STUDY = new Set<Setting<unknown> | undefined>([
  SETTINGS.deletedReviews,
  SETTINGS.deletedLearnedCards,
  SETTINGS.deletedReadingTime,
])

/**
 * A backup sums up what was studied with deleted cards and books. Those that were deleted on the other
 * device alone still have their records here and would count twice, so the sums lose what belongs to
 * cards and books that the backup lacks.
 */
export async function withoutStudyStillHere(
  rows: SettingEntry[],
  cardIds: IdMap,
  bookIds: IdMap,
): Promise<SettingEntry[]> {
  if (!rows.some(({ key }) => DELETED_STUDY.has(settingOfKey(key)))) return rows

  const [knownCards, knownBooks] = [new Set(cardIds.values()), new Set(bookIds.values())]
  const days = new ReviewDayCounter()
  for (const log of await db.revlogs.toArray()) if (!knownCards.has(log.cardId)) days.add(log)
  const unknownSessions = await db.readingSessions
    .filter(({ bookId }) => !knownBooks.has(bookId))
    .toArray()
  const stillHere = new Map<Setting<unknown> | undefined, DayCounts>([
    [SETTINGS.deletedReviews, days.countReviews()],
    [SETTINGS.deletedLearnedCards, days.countLearned()],
    [SETTINGS.deletedReadingTime, readingMsByDay(unknownSessions)],
  ])
  return rows.map((row) => {
    const counts = stillHere.get(settingOfKey(row.key))
    if (!counts) return row
    const theirs = new Map(Object.entries(SETTINGS.deletedReviews.parse(row.value) ?? {}))
    return { ...row, value: JSON.stringify(Object.fromEntries(subtractByDay(theirs, counts))) }
  })
}
