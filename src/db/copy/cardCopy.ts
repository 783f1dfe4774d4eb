import { createSerialQueue } from '../../utils/async'
import { outsideLiveQuery } from '../outsideLiveQuery'
import { type Card, db } from '../schema'
import { type Columns, packColumns, readCopy, storeCopy } from './copyDatabase'
import { readRows } from './readRows'
import { type ReviewLog, readReviewLog } from './reviewCopy'

/** The results of a card's reviews that no index holds. */
export type CardProgress = Pick<Card, 'interval' | 'lapses'>

interface CopiedCard extends CardProgress, Pick<Card, 'id'> {
  /** Which reviews the card had. */
  reviewStamp: number
}

const NONE = new Uint8Array()
const NO_CARDS: Columns<CopiedCard> = { id: NONE, interval: NONE, lapses: NONE, reviewStamp: NONE }

/** With fewer outdated cards the copy is not renewed: they are read from their table each time. */
const FEWEST_TO_COPY = 250

const queueRead = createSerialQueue()

/** The progress of these cards by their ids; leaves the page free meanwhile. */
export async function readCardProgress(
  ids: readonly number[],
  log?: ReviewLog,
): Promise<ReadonlyMap<number, CardProgress>> {
  if (ids.length < FEWEST_TO_COPY) return new Map(await readCards(ids))
  const reviews = log ?? (await readReviewLog())
  return outsideLiveQuery(() => queueRead(() => readProgress(ids, reviews)))
}

/** The review log tells which cards the copy lacks: a card progresses with its reviews alone. */
async function readProgress(
  ids: readonly number[],
  log: ReviewLog,
): Promise<Map<number, CopiedCard>> {
  const stamps = await stampReviews(log)
  const copy = await readCopy('cards', NO_CARDS)
  const cards = new Map(unpackCards(copy.columns).map((card) => [card.id, card]))
  const outdated = ids.filter((id) => cards.get(id)?.reviewStamp !== (stamps.get(id) ?? 0))
  for (const [id, progress] of await readCards(outdated)) {
    cards.set(id, { id, ...progress, reviewStamp: stamps.get(id) ?? 0 })
  }
  if (outdated.length >= FEWEST_TO_COPY) {
    await storeCopy({ ...copy, columns: await packColumns([...cards.values()], NO_CARDS) })
  }
  return cards
}

function readCards(ids: readonly number[]): Promise<[id: number, CardProgress][]> {
  return readRows(db.cards, ids, ({ id, interval, lapses }) => [
    id,
    { interval: interval ?? 0, lapses: lapses ?? 0 },
  ])
}

/** The sum of the times of a card's reviews; it differs after every new or deleted one. */
async function stampReviews(log: ReviewLog): Promise<Map<number, number>> {
  const stamps = new Map<number, number>()
  await log.forEachBatch((reviews) => {
    for (const { cardId, reviewAt } of reviews) {
      stamps.set(cardId, (stamps.get(cardId) ?? 0) + reviewAt)
    }
  })
  return stamps
}

function unpackCards({ id, interval, lapses, reviewStamp }: Columns<CopiedCard>): CopiedCard[] {
  return Array.from(id, (cardId, at) => ({
    id: cardId,
    interval: interval[at]!,
    lapses: lapses[at]!,
    reviewStamp: reviewStamp[at]!,
  }))
}
