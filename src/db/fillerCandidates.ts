import { addDays, startOfDay } from './days'
import { createRootResolver } from './deckPaths'
import { getRevlogsInRange } from './rating'
import { type Card, CardQueue, CardType, type Deck, db } from './schema'
import { collectBookRootDeckIds } from './studyScope'

/** Cards that may fill a short wait: due in the coming days, or long established. */
export type FillerSource = 'future' | 'mature'

export const FILLER_FUTURE_WINDOW_DAYS = 30

/** How many candidates a wait is served at a time. */
export const FILLER_PAGE_SIZE = 100

const NO_LIMIT = Number.POSITIVE_INFINITY

export interface FillerScope {
  roots: Set<number>
  resolveRoot: (deckId: number) => number
}

export interface FillerQuery {
  scope: FillerScope
  now: number
  excludeIds?: ReadonlySet<number>
  excludeFronts?: ReadonlySet<string>
  futureWindowDays?: number
  /** Only the first cards of the whole answer. */
  limit?: number
}

export function buildFillerScope(decks: Deck[], rootIds: readonly number[] = []): FillerScope {
  const roots = new Set(rootIds.length > 0 ? rootIds : collectBookRootDeckIds(decks))
  return { roots, resolveRoot: roots.size > 0 ? createRootResolver(decks) : () => -1 }
}

export function normalizeFront(front: string): string {
  return front.trim().toLowerCase()
}

/** The cards studied today and their fronts; a word may stand on cards of several decks. */
export async function fetchTodayStudied(
  now: number,
): Promise<{ cardIds: Set<number>; fronts: Set<string> }> {
  const logs = await getRevlogsInRange(startOfDay(now), now)
  const studied = logs.filter(({ source }) => source !== 'article')
  const cardIds = new Set(studied.map(({ cardId }) => cardId))
  const cards = await db.cards.bulkGet([...cardIds])
  const fronts = cards.flatMap((card) => (card ? normalizeFront(card.front) : []))
  return { cardIds, fronts: new Set(fronts) }
}

/** Reviews of the coming days, the soonest due first. */
export async function fetchFutureReviewCandidates(query: FillerQuery): Promise<Card[]> {
  const { now, futureWindowDays = FILLER_FUTURE_WINDOW_DAYS, limit = NO_LIMIT } = query
  if (query.scope.roots.size === 0) return []
  const tomorrow = addDays(startOfDay(now), 1)
  const lastDay = addDays(tomorrow, Math.max(1, futureWindowDays))
  for (let count = 2 * limit; ; count *= 2) {
    const coming = db.cards.where('nextReviewAt').between(tomorrow, lastDay, true, true)
    const cards = await coming.limit(count).toArray()
    const candidates = cards.filter((card) => isCandidate(card, query))
    const isComplete = candidates.length >= limit || cards.length < count
    if (isComplete) return candidates.slice(0, limit)
  }
}

/** Reviews from tomorrow on, the most stable first. */
export async function fetchMatureReviewCandidates(query: FillerQuery): Promise<Card[]> {
  const { now, limit = NO_LIMIT } = query
  if (query.scope.roots.size === 0) return []
  const tomorrow = addDays(startOfDay(now), 1)
  const ids = await db.cards.where('nextReviewAt').aboveOrEqual(tomorrow).primaryKeys()
  let candidates: Card[] = []
  // Only reading them all shows the stable ones: in pages, so that the screen stays responsive,
  // and without keeping what falls behind.
  for (let start = 0; start < ids.length; start += FILLER_PAGE_SIZE) {
    const cards = await db.cards.bulkGet(ids.slice(start, start + FILLER_PAGE_SIZE))
    for (const card of cards) if (card && isCandidate(card, query)) candidates.push(card)
    if (candidates.length > 2 * limit) candidates = candidates.sort(byMaturity).slice(0, limit)
  }
  return candidates.sort(byMaturity).slice(0, limit)
}

/** The candidates of a source without anything studied today. */
export async function fetchFillerCandidates(
  source: FillerSource,
  query: FillerQuery,
): Promise<Card[]> {
  const today = await fetchTodayStudied(query.now)
  const fresh: FillerQuery = {
    ...query,
    excludeIds: new Set([...(query.excludeIds ?? []), ...today.cardIds]),
    excludeFronts: new Set([...(query.excludeFronts ?? []), ...today.fronts]),
  }
  if (source === 'future') return fetchFutureReviewCandidates(fresh)
  if (source === 'mature') return fetchMatureReviewCandidates(fresh)
  return []
}

function isCandidate(card: Card, { scope, excludeIds, excludeFronts }: FillerQuery): boolean {
  return (
    card.type === CardType.Review &&
    card.queue === CardQueue.Review &&
    !excludeIds?.has(card.id) &&
    !excludeFronts?.has(normalizeFront(card.front)) &&
    scope.roots.has(scope.resolveRoot(card.deckId))
  )
}

function byMaturity(a: Card, b: Card): number {
  return b.stability - a.stability || a.lapses - b.lapses || a.nextReviewAt - b.nextReviewAt
}
