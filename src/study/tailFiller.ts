import { isCardDue } from '../db/days'
import { type Card, CardQueue, CardType } from '../db/schema'
import type { FillerSource } from '../db/study/fillerCandidates'

/** Where filler cards come from, in the order in which the sources are tried. */
export const FILLER_SOURCES: readonly FillerSource[] = ['future', 'mature']

export const MAX_FILLER_BATCH = 8

/** Seconds that one card is taken to need until enough answers have been timed. */
export const DEFAULT_CARD_SECS = 10

const MAX_RECENT_IDS = 5
const FIRST_STEP_SECS = 60

/** A card that waits for its first, one-minute learning step. */
function isShortTermLearning(card: Card, now: number): boolean {
  return (
    card.type === CardType.Learn &&
    card.queue === CardQueue.Learn &&
    card.learnStep === 0 &&
    card.interval > 0 &&
    card.interval <= FIRST_STEP_SECS &&
    card.nextReviewAt > now
  )
}

/** The queue card that falls due next. */
export function nextPendingCard(queue: readonly Card[], now: number): Card | null {
  let next: Card | null = null
  for (const card of queue) {
    if (card.nextReviewAt > now && (!next || card.nextReviewAt < next.nextReviewAt)) next = card
  }
  return next
}

function shouldShowFiller(situation: {
  enabled: boolean
  loaded: boolean
  hasDueCard: boolean
  hasNewCardSupply: boolean
  queue: readonly Card[]
  now: number
}): boolean {
  const { enabled, loaded, hasDueCard, hasNewCardSupply, queue, now } = situation
  if (!enabled || !loaded || hasDueCard || hasNewCardSupply) return false
  const pending = nextPendingCard(queue, now)
  return pending !== null && isShortTermLearning(pending, now)
}

export function isFillerActive(
  enabled: boolean,
  loaded: boolean,
  queue: readonly Card[],
  hasNewCardSupply: boolean,
  now = Date.now(),
): boolean {
  const hasDueCard = queue.some((card) => isCardDue(card, now))
  return shouldShowFiller({ enabled, loaded, hasDueCard, hasNewCardSupply, queue, now })
}

/** How many cards fit into the rest of the wait. */
export function fillerBatchSize(wait: {
  remainingSecs: number
  avgCardSecs: number
  max?: number
}): number {
  const { remainingSecs, avgCardSecs, max = MAX_FILLER_BATCH } = wait
  if (!Number.isFinite(remainingSecs) || remainingSecs <= 0) return 0
  const cardSecs = Number.isFinite(avgCardSecs) && avgCardSecs > 0 ? avgCardSecs : DEFAULT_CARD_SECS
  return Math.min(Math.max(1, Math.floor(max)), Math.max(1, Math.ceil(remainingSecs / cardSecs)))
}

interface FillerBatch {
  source: FillerSource
  cards: Card[]
}

/** The first source that still has cards to show gives the whole batch. */
export function pickFillerBatch(choice: {
  candidates: Partial<Record<FillerSource, readonly Card[]>>
  excludeIds: ReadonlySet<number>
  batchSize?: number
}): FillerBatch | null {
  const size = Math.max(1, choice.batchSize ?? MAX_FILLER_BATCH)
  for (const source of FILLER_SOURCES) {
    const cards = new Map<number, Card>()
    for (const card of choice.candidates[source] ?? []) {
      if (cards.size >= size) break
      if (!choice.excludeIds.has(card.id)) cards.set(card.id, card)
    }
    if (cards.size > 0) return { source, cards: [...cards.values()] }
  }
  return null
}

/** The list with `id` as its most recent entry. */
export function pushRecentId(
  recent: readonly number[],
  id: number,
  max = MAX_RECENT_IDS,
): number[] {
  return [...recent.filter((known) => known !== id), id].slice(-Math.max(1, max))
}
