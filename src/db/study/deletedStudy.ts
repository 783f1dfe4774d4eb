import { SETTINGS } from '../settingKeys'
import { readSetting, writeSetting } from '../settings'

/** By day key. */
export type DayCounts = ReadonlyMap<string, number>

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

export async function getDeletedStudy(): Promise<DeletedStudy> {
  const [reviews, learned, readingMs] = await Promise.all([
    readCounts('reviews'),
    readCounts('learned'),
    readCounts('readingMs'),
  ])
  return { reviews, learned, readingMs }
}

/** Runs in the caller's transaction on the settings. */
export async function keepDeletedStudy(deleted: Partial<DeletedStudy>): Promise<void> {
  for (const kind of Object.keys(deleted) as (keyof DeletedStudy)[]) {
    const added = deleted[kind]!
    if (added.size > 0) await writeCounts(kind, sumByDay(await readCounts(kind), added))
  }
}

/** By its time a deleted review is known when a backup brings it back. */
export async function keepDeletedReviewTimes(times: number[]): Promise<void> {
  if (times.length === 0) return
  const kept = await readSetting(SETTINGS.deletedReviewTimes)
  await writeSetting(SETTINGS.deletedReviewTimes, [...kept, ...times])
}

/** For records that come back from a backup, which would count twice. */
export async function dropDeletedStudy(restored: Partial<DeletedStudy>): Promise<void> {
  for (const kind of Object.keys(restored) as (keyof DeletedStudy)[]) {
    const kept = await readCounts(kind)
    if (kept.size > 0) await writeCounts(kind, subtractByDay(kept, restored[kind]!))
  }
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

function writeCounts(kind: keyof DeletedStudy, counts: DayCounts): Promise<void> {
  return writeSetting(DELETED_STUDY_SETTINGS[kind], Object.fromEntries(counts))
}

async function readCounts(kind: keyof DeletedStudy): Promise<DayCounts> {
  return new Map(Object.entries(await readSetting(DELETED_STUDY_SETTINGS[kind])))
}
