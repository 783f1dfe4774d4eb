import { db, type RevlogEntry } from '../schema'

/** Calls back with the whole review log in pieces, oldest first; returns the number of reviews. */
export async function forEachRevlogBatch(
  visit: (logs: RevlogEntry[]) => void,
  batchSize = 500,
): Promise<number> {
  let count = 0
  let lastId = 0
  while (true) {
    const batch = await db.revlogs.where('id').above(lastId).limit(batchSize).toArray()
    if (batch.length > 0) visit(batch)
    count += batch.length
    if (batch.length < batchSize) return count
    lastId = batch.at(-1)!.id
  }
}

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
