import { buildScopeIndex, db, getDecks, isCardDue } from '../../db/database'
import { createDatabaseCache } from '../../db/databaseCache'
import { type Card, CardType } from '../../db/schema'
import { dateKey } from '../../utils/time/days'
import { isLearningCard } from '../queueOrder'
import { type NewCardFeed, reindexFeed } from './newCardFeed'
import type { DayTargets, StudySession } from './state'

/** A session that was left for the reader: its cards by id, since they may change meanwhile. */
interface StudySessionSnapshot {
  scopeKey: string
  dateKey: string
  queueIds: number[]
  newCardPoolIds: number[]
  hasNewCardIndex: boolean
  feed: Pick<NewCardFeed, 'orderedBookIds' | 'newCardBookId' | 'newCardCursor'>
  targets: DayTargets
}

/** Lives as long as the page; the next start of the same scope on the same day resumes from it. */
const cache = createDatabaseCache<{ left?: StudySessionSnapshot }>(() => ({}))

export function storeSnapshot(session: StudySession, scopeKey: string): void {
  const { orderedBookIds, newCardBookId, newCardCursor, newCardIndex } = session.feed
  cache.contents.left = {
    scopeKey,
    dateKey: dateKey(Date.now()),
    queueIds: session.queue.map(({ id }) => id),
    newCardPoolIds: session.newCardPool.map(({ id }) => id),
    hasNewCardIndex: newCardIndex !== null,
    feed: { orderedBookIds, newCardBookId, newCardCursor },
    targets: session.targets,
  }
}

/** The state of a session that was left, to resume it; null when there is none. */
export async function takeSnapshot(
  rootIds: number[],
  scopeKey: string,
): Promise<Pick<StudySession, 'queue' | 'newCardPool' | 'feed' | 'targets'> | null> {
  const now = Date.now()
  const snapshot = cache.contents.left
  if (snapshot?.scopeKey !== scopeKey || snapshot.dateKey !== dateKey(now)) return null
  cache.clear()

  const [queued, pooled] = await Promise.all(
    [snapshot.queueIds, snapshot.newCardPoolIds].map(readCards),
  )
  // A card may have been rated elsewhere and be done for today.
  const queue = queued!.filter((card) => isLearningCard(card) || isCardDue(card, now))
  if (queue.length === 0) return null
  const newCardPool = pooled!.filter(({ type }) => type === CardType.New)

  const decks = await getDecks()
  const { byRoot } = await buildScopeIndex(rootIds, decks)
  const feed = { ...snapshot.feed, scopeByBook: byRoot, newCardIndex: null, newCardIndexPos: 0 }
  const takenIds = new Set([...queue, ...newCardPool].map(({ id }) => id))
  return {
    queue,
    newCardPool,
    feed: snapshot.hasNewCardIndex ? await reindexFeed(feed, decks, rootIds, takenIds) : feed,
    // The notice about moved cards was for the day's start.
    targets: { ...snapshot.targets, redistributedCount: 0 },
  }
}

async function readCards(ids: number[]): Promise<Card[]> {
  return (await db.cards.bulkGet(ids)).filter((card) => card !== undefined)
}
