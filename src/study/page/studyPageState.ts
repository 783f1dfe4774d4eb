/*
 * Reduces a study session to the one view the page shows, and sorts a card into one of the
 * header's counts.
 */
import { type Card, CardQueue, CardType } from '../../db/schema'
import { isLearningCard } from '../queueOrder'

type StudyPageState = 'loading' | 'error' | 'filler' | 'card' | 'done' | 'waiting'

export function studyPageState(session: {
  loaded: boolean
  hasLoadError: boolean
  hasFillerCard: boolean
  hasCurrentCard: boolean
  queueLength: number
  isComplete: boolean
}): StudyPageState {
  // The order decides: a load error hides a card that is also present.
  if (!session.loaded) return 'loading'
  if (session.hasLoadError) return 'error'
  if (session.hasFillerCard) return 'filler'
  if (session.hasCurrentCard) return 'card'
  // Cards left in the queue with none to show give 'waiting', even when `isComplete` is true.
  return session.isComplete && session.queueLength === 0 ? 'done' : 'waiting'
}

/** Under which of the header's numbers a card counts. */
export type CountBucket = 'new' | 'learn' | 'review'

export function cardCountBucket(card: Card): CountBucket {
  if (card.type === CardType.New && card.queue === CardQueue.New) return 'new'
  return isLearningCard(card) ? 'learn' : 'review'
}
