import {
  DELETED_STUDY_SETTINGS,
  type DeletedStudy,
  db,
  ReviewDayCounter,
  readingMsByDay,
  type SettingEntry,
  subtractByDay,
} from '../../../db/database'
import type { IdMap } from './restoreSteps'

const KINDS_BY_KEY = new Map(
  Object.entries(DELETED_STUDY_SETTINGS).map(([kind, { key }]) => [
    key,
    kind as keyof DeletedStudy,
  ]),
)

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
  if (!rows.some(({ key }) => KINDS_BY_KEY.has(key))) return rows

  const [knownCards, knownBooks] = [new Set(cardIds.values()), new Set(bookIds.values())]
  const days = new ReviewDayCounter()
  for (const log of await db.revlogs.toArray()) if (!knownCards.has(log.cardId)) days.add(log)
  const unknownSessions = await db.readingSessions
    .filter(({ bookId }) => !knownBooks.has(bookId))
    .toArray()
  const stillHere: DeletedStudy = {
    reviews: days.countReviews(),
    learned: days.countLearned(),
    readingMs: readingMsByDay(unknownSessions),
  }
  return rows.map((row) => {
    const kind = KINDS_BY_KEY.get(row.key)
    if (!kind) return row
    const theirs = new Map(Object.entries(DELETED_STUDY_SETTINGS[kind].parse(row.value) ?? {}))
    const left = subtractByDay(theirs, stillHere[kind])
    return { ...row, value: JSON.stringify(Object.fromEntries(left)) }
  })
}
