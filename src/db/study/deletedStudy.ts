import { dateKey } from '../../utils/time/days'
import { db, type SettingEntry } from '../schema'
import { SETTINGS } from '../settingKeys'
import { getSettings, readSetting, writeSetting } from '../settings'
import { countByDay, type DayCounts } from './reviewDays'

/** What was studied with cards and books whose records are gone; those days still count. */
interface DeletedStudy {
  reviews: DayCounts
  learned: DayCounts
  readingMs: DayCounts
}

export const DELETED_STUDY_SETTINGS = {
  reviews: SETTINGS.deletedReviews,
  learned: SETTINGS.deletedLearnedCards,
  readingMs: SETTINGS.deletedReadingTime,
} satisfies Record<keyof DeletedStudy, unknown>

/** By its time a deleted review is known when a backup brings it back. */
const TIMES_SETTINGS = {
  reviews: SETTINGS.deletedReviewTimes,
  learned: SETTINGS.deletedLearnedTimes,
}

/** All reviews but those of daily articles, and those that left a card learned at the end of a day. */
export type DeletedReviewKind = keyof typeof TIMES_SETTINGS

export async function getDeletedStudy(): Promise<DeletedStudy> {
  const [reviews, learned, readingMs] = await Promise.all([
    readCounts('reviews'),
    readCounts('learned'),
    readCounts('readingMs'),
  ])
  return { reviews, learned, readingMs }
}

/** Runs in the caller's transaction on the settings. */
export async function keepDeletedReading(readingMs: DayCounts): Promise<void> {
  await addCounts('readingMs', readingMs)
}

/** Runs in the caller's transaction on the settings. */
export async function keepDeletedReviews(kind: DeletedReviewKind, times: number[]): Promise<void> {
  await addCounts(kind, countByDay(times))
  await addTimes(kind, times)
}

/** For reading time that comes back from a backup, which would count twice. */
export async function dropDeletedReading(restored: DayCounts): Promise<void> {
  const kept = await readCounts('readingMs')
  if (kept.size > 0) await writeCounts('readingMs', subtractByDay(kept, restored))
}

/** Former versions only counted, so there may be fewer times than the counts tell. */
export async function replaceDeletedReviews(
  kind: DeletedReviewKind,
  counts: DayCounts,
  times: number[],
): Promise<void> {
  await writeCounts(kind, counts)
  await storedTimes(kind).delete()
  await addTimes(kind, times)
}

export async function getDeletedReviewTimes(kind: DeletedReviewKind): Promise<number[]> {
  return parseDeletedReviewTimes(kind, await storedTimes(kind).toArray())
}

/** `rows` may hold other settings, too. */
export function parseDeletedReviewTimes(kind: DeletedReviewKind, rows: SettingEntry[]): number[] {
  const { key: prefix, parse } = TIMES_SETTINGS[kind]
  return rows.flatMap(({ key, value }) => (key.startsWith(prefix) ? (parse(value) ?? []) : []))
}

export function sumByDay(counts: DayCounts, others: DayCounts): Map<string, number> {
  const sums = new Map(counts)
  for (const [day, count] of others) sums.set(day, (sums.get(day) ?? 0) + count)
  return sums
}

/** What is left of the counts, without the days on which nothing is. */
export function subtractByDay(counts: DayCounts, others: DayCounts): Map<string, number> {
  const left = [...counts].map(([day, count]) => [day, count - (others.get(day) ?? 0)] as const)
  return new Map(left.filter(([, count]) => count > 0))
}

/** Each day has a setting of its own: a deletion costs the same after years of study. */
async function addTimes(kind: DeletedReviewKind, times: number[]): Promise<void> {
  const { key: prefix } = TIMES_SETTINGS[kind]
  const added = new Map<string, number[]>()
  for (const time of times) {
    const key = prefix + dateKey(time)
    const dayTimes = added.get(key)
    if (dayTimes) dayTimes.push(time)
    else added.set(key, [time])
  }
  const stored = await getSettings([...added.keys()])
  const rows = [...added].map(([key, dayTimes], at) => {
    const kept = parseDeletedReviewTimes(kind, [{ key, value: stored[at] ?? '' }])
    return { key, value: JSON.stringify([...kept, ...dayTimes]) }
  })
  await db.settings.bulkPut(rows)
}

function storedTimes(kind: DeletedReviewKind) {
  return db.settings.where('key').startsWith(TIMES_SETTINGS[kind].key)
}

async function addCounts(kind: keyof DeletedStudy, added: DayCounts): Promise<void> {
  if (added.size > 0) await writeCounts(kind, sumByDay(await readCounts(kind), added))
}

function writeCounts(kind: keyof DeletedStudy, counts: DayCounts): Promise<void> {
  return writeSetting(DELETED_STUDY_SETTINGS[kind], Object.fromEntries(counts))
}

async function readCounts(kind: keyof DeletedStudy): Promise<DayCounts> {
  return new Map(Object.entries(await readSetting(DELETED_STUDY_SETTINGS[kind])))
}
