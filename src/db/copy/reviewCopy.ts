import { shareNextRun } from '../../utils/async'
import { createTimeSlicer } from '../../utils/yieldToMain'
import { outsideLiveQuery } from '../outsideLiveQuery'
import { db, type RevlogEntry } from '../schema'
import { type Columns, packColumns, readCopy, storeCopy } from './copyDatabase'

/** What the figures need of a review. */
export interface CopiedReview
  extends Pick<RevlogEntry, 'id' | 'cardId' | 'ease' | 'interval' | 'reviewAt'> {
  /** 1 when the rating came from a judgment in a daily article. */
  isArticle: number
}

const NONE = new Uint8Array()
const NO_REVIEWS: Columns<CopiedReview> = {
  id: NONE,
  cardId: NONE,
  ease: NONE,
  interval: NONE,
  reviewAt: NONE,
  isArticle: NONE,
}

/** With fewer new reviews the copy is not renewed: they are read from the log each time. */
const FEWEST_TO_COPY = 1000

/** So many are copied before they are stored, as the app may be closed meanwhile. */
const MOST_TO_COPY = 100_000
const VISIT_SIZE = 5000

let copy: Awaited<ReturnType<typeof readCopy<typeof NO_REVIEWS>>> | undefined

/** The whole review log at one moment. */
export interface ReviewLog {
  /** Differs whenever a review was added or taken back. */
  stamp: string
  /** Calls back with all reviews in parts, oldest first, and leaves the page free meanwhile. */
  forEachBatch: (visit: (reviews: CopiedReview[]) => void) => Promise<void>
}

/** Reads the log as it is now; calls that arrive together share the answer. */
export const readReviewLog = shareNextRun(() => outsideLiveQuery(readLog))

export async function readReviews(): Promise<CopiedReview[]> {
  const log = await readReviewLog()
  const parts: CopiedReview[][] = []
  await log.forEachBatch((reviews) => parts.push(reviews))
  return parts.flat()
}

/**
 * The log itself tells what the copy lacks. Reviews are added with a higher id than any before them,
 * or deleted, but never changed. Only a backup of the first format puts others under the same ids.
 */
async function readLog(): Promise<ReviewLog> {
  if (!copy) {
    const oldest = await reviewsAfter(0)
    // To open the copy alone would take longer.
    if (oldest.length < FEWEST_TO_COPY) return reviewLogOf(NO_REVIEWS, oldest)
    copy = await readCopy('reviews', NO_REVIEWS)
  }
  while (true) {
    const { columns } = copy
    const { isCurrent, newest } = await compareWithLog(columns)
    if (isCurrent && newest.length < FEWEST_TO_COPY) return reviewLogOf(columns, newest)
    const copied = unpackReviews(columns)
    const reviews = isCurrent ? copied.concat(await readOn(newest)) : await withoutDeleted(copied)
    copy = { ...copy, columns: await packColumns(reviews, NO_REVIEWS) }
    await storeCopy(copy)
  }
}

function reviewLogOf(columns: Columns<CopiedReview>, newest: CopiedReview[]): ReviewLog {
  const { id } = columns
  return {
    stamp: `${id.length + newest.length}:${newest.at(-1)?.id ?? id.at(-1) ?? 0}`,
    async forEachBatch(visit) {
      const pause = createTimeSlicer()
      for (let start = 0; start < id.length; start += VISIT_SIZE) {
        visit(unpackReviews(columns, start, start + VISIT_SIZE))
        await pause()
      }
      visit(newest)
    },
  }
}

/** One transaction, so that no review falls between the count and the newest reviews. */
function compareWithLog({ id, reviewAt }: Columns<CopiedReview>) {
  const lastId = id.at(-1) ?? 0
  return db.transaction('r', db.revlogs, async () => {
    const [last, count, newest] = await Promise.all([
      db.revlogs.get(lastId),
      db.revlogs.where('id').belowOrEqual(lastId).count(),
      reviewsAfter(lastId),
    ])
    const isCurrent = count === id.length && isSameTime(last?.reviewAt, reviewAt.at(-1))
    return { isCurrent, newest }
  })
}

async function readOn(newest: CopiedReview[]): Promise<CopiedReview[]> {
  const reviews = [...newest]
  let batch = newest
  while (batch.length === FEWEST_TO_COPY && reviews.length < MOST_TO_COPY) {
    batch = await reviewsAfter(batch.at(-1)!.id)
    reviews.push(...batch)
  }
  return reviews
}

/** The copied reviews that are still there; none when others have taken their place. */
async function withoutDeleted(copied: CopiedReview[]): Promise<CopiedReview[]> {
  const lastId = copied.at(-1)?.id ?? 0
  const ids = new Set(await db.revlogs.where('id').belowOrEqual(lastId).primaryKeys())
  const left = copied.filter(({ id }) => ids.has(id))
  const last = left.at(-1)
  const found = last && (await db.revlogs.get(last.id))
  return left.length === ids.size && isSameTime(found?.reviewAt, last?.reviewAt) ? left : []
}

/** Packed, a missing time is no number. */
function isSameTime(time?: number, other?: number): boolean {
  return Object.is(Number(time), Number(other))
}

async function reviewsAfter(id: number): Promise<CopiedReview[]> {
  const logs = await db.revlogs.where('id').above(id).limit(FEWEST_TO_COPY).toArray()
  return logs.map(({ source, ...log }) => ({ ...log, isArticle: source === 'article' ? 1 : 0 }))
}

function unpackReviews(
  { id, cardId, ease, interval, reviewAt, isArticle }: Columns<CopiedReview>,
  start = 0,
  end = id.length,
): CopiedReview[] {
  const reviews: CopiedReview[] = []
  for (let at = start; at < Math.min(end, id.length); at++) {
    reviews.push({
      id: id[at]!,
      cardId: cardId[at]!,
      ease: ease[at]!,
      interval: interval[at]!,
      reviewAt: reviewAt[at]!,
      isArticle: isArticle[at]!,
    })
  }
  return reviews
}
