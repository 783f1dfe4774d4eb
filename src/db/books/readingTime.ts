import { dateKey } from '../../utils/time/days'
import { db, type ReadingSession } from '../schema'
import { writeForBook } from './books'

/** A stretch of reading within one hour. */
interface HourSlice {
  dateKey: string
  hour: number
  deltaMs: number
}

export interface ReadingTimeEntry extends HourSlice {
  /** Counts as the start of a reading session. */
  isNewSession: boolean
}

let readingDataVersion = 0

/** Grows with every stored reading time, so that statistics know when they are out of date. */
export function getReadingDataVersion(): number {
  return readingDataVersion
}

/** Cuts a stretch of time at the local hours. */
export function splitByHour(start: number, end: number): HourSlice[] {
  const slices: HourSlice[] = []
  let time = start
  while (time < end) {
    const date = new Date(time)
    const hour = date.getHours()
    const sliceEnd = Math.min(end, date.setHours(hour + 1, 0, 0, 0))
    slices.push({ dateKey: dateKey(time), hour, deltaMs: sliceEnd - time })
    time = sliceEnd
  }
  return slices
}

/** Adds reading time to the book's days and hours. Never fails. */
export async function upsertReadingTime(bookId: number, slices: ReadingTimeEntry[]): Promise<void> {
  if (!bookId || !slices.length) return
  const now = Date.now()
  try {
    await writeForBook(bookId, [db.readingSessions, db.readingHourly], async () => {
      for (const slice of slices) {
        if (slice.deltaMs > 0 || slice.isNewSession) await addSlice(bookId, slice, now)
      }
    })
    readingDataVersion += 1
  } catch (error) {
    console.error('[readingSessionCrud] Failed to upsert reading time:', error)
  }
}

export function readingMsByDay(
  sessions: readonly Pick<ReadingSession, 'dateKey' | 'totalMs'>[],
): Map<string, number> {
  const sums = new Map<string, number>()
  for (const { dateKey: day, totalMs } of sessions) {
    if (totalMs > 0) sums.set(day, (sums.get(day) ?? 0) + totalMs)
  }
  return sums
}

async function addSlice(bookId: number, slice: ReadingTimeEntry, now: number): Promise<void> {
  const { dateKey, hour } = slice
  const deltaMs = Math.max(0, slice.deltaMs)
  const started = slice.isNewSession ? 1 : 0

  const day = await db.readingSessions.where({ bookId, dateKey }).first()
  await db.readingSessions.put({
    ...(day ?? { bookId, dateKey }),
    totalMs: (day?.totalMs ?? 0) + deltaMs,
    sessions: (day?.sessions ?? 0) + started,
    lastReadAt: now,
    updatedAt: now,
  })

  const known = await db.readingHourly.where({ bookId, dateKey, hour }).first()
  await db.readingHourly.put({
    ...(known ?? { bookId, dateKey, hour }),
    totalMs: (known?.totalMs ?? 0) + deltaMs,
    updatedAt: now,
  })
}
