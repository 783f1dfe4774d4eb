import { createDatabaseCache } from '../../db/databaseCache'
import { dateKey } from '../../utils/time/days'
import type { StudySession } from './state'

/** How a session stood when it was left for the reader; its cards may change meanwhile. */
export interface StudySessionSnapshot {
  scopeKey: string
  dateKey: string
  queueIds: number[]
  currentCardId: number | undefined
  isFlipped: boolean
}

/** Lives as long as the page; the next start of the same scope on the same day resumes from it. */
const cache = createDatabaseCache<{ left?: StudySessionSnapshot }>(() => ({}))

export function storeSnapshot(session: StudySession, scopeKey: string): void {
  const { queue, currentCard, isFlipped } = session
  cache.contents.left = {
    scopeKey,
    dateKey: dateKey(Date.now()),
    queueIds: queue.map(({ id }) => id),
    currentCardId: currentCard?.id,
    isFlipped,
  }
}

export function takeSnapshot(scopeKey: string): StudySessionSnapshot | null {
  const { left } = cache.contents
  if (left?.scopeKey !== scopeKey || left.dateKey !== dateKey(Date.now())) return null
  cache.clear()
  return left
}
