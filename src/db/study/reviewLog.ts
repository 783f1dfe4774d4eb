import Dexie from 'dexie'
import { shareNextRun } from '../../utils/async'
import { outsideLiveQuery } from '../outsideLiveQuery'
import { db, type RevlogEntry } from '../schema'

/** Differs whenever a review was added or taken back. */
export async function revlogWatermark(): Promise<string> {
  // This read goes first: a live query doesn't notice those after a foreign promise.
  const last = await db.revlogs.orderBy('id').last()
  return `${await Dexie.Promise.resolve(countReviews())}:${last?.id ?? 0}`
}

/** Counting a long log takes a while, and all figures of a screen ask for it at once. */
const countReviews = shareNextRun(() => outsideLiveQuery(() => db.revlogs.count()))

/** How many reviews of cards themselves fall into a span; its end is outside. */
export function countReviewsBetween(start: number, end: number): Promise<number> {
  const logs = db.revlogs.where('reviewAt').between(start, end)
  return logs.filter(({ source }) => source !== 'article').count()
}

/** The log entries from `start` to `end`, both included. */
export function getRevlogsInRange(start: number, end: number): Promise<RevlogEntry[]> {
  return db.revlogs.where('reviewAt').between(start, end, true, true).toArray()
}
