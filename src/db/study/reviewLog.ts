import { db, type RevlogEntry } from '../schema'

/** Differs whenever a review was added or taken back. */
export async function revlogWatermark(): Promise<string> {
  const [count, last] = await Promise.all([db.revlogs.count(), db.revlogs.orderBy('id').last()])
  return `${count}:${last?.id ?? 0}`
}

/** How many reviews of cards themselves fall into a span; its end is outside. */
export function countReviewsBetween(start: number, end: number): Promise<number> {
  const logs = db.revlogs.where('reviewAt').between(start, end)
  return logs.filter(({ source }) => source !== 'article').count()
}

/** The log entries from `start` to `end`, both included. */
export function getRevlogsInRange(start: number, end: number): Promise<RevlogEntry[]> {
  return db.revlogs.where('reviewAt').between(start, end, true, true).toArray()
}
