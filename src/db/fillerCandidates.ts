import { addDays, startOfDay } from './days'
import { createRootResolver } from './deckPaths'
import { getRevlogsInRange } from './rating'
import { type Card, CardQueue, CardType, type Deck, db } from './schema'
import { collectBookRootDeckIds } from './studyScope'

/** Cards that may fill a short wait: due in the coming days, or long established. */
export type FillerSource = 'future' | 'mature'

export const FILLER_FUTURE_WINDOW_DAYS = 30

/** Cards that a reader with a limit takes at a time; also read at a time when looking through all. */
export const FILLER_PAGE_SIZE = 100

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
  const { now, futureWindowDays = FILLER_FUTURE_WINDOW_DAYS, limit } = query
  const tomorrow = addDays(startOfDay(now), 1)
  const lastDay = addDays(tomorrow, Math.max(1, futureWindowDays))
  const candidates: Card[] = []
  for await (const page of readCandidates(query, tomorrow, lastDay)) {
    candidates.push(...page)
    if (limit !== undefined && candidates.length >= limit) break
  }
  return candidates.slice(0, limit)
}

/** Reviews from tomorrow on, the most stable first. */
export async function fetchMatureReviewCandidates(query: FillerQuery): Promise<Card[]> {
  const { now, limit = Number.POSITIVE_INFINITY } = query
  const tomorrow = addDays(startOfDay(now), 1)
  let candidates: Card[] = []
  for await (const page of readCandidates(query, tomorrow, Number.MAX_SAFE_INTEGER)) {
    candidates.push(...page)
    // Nothing tells the stable cards but reading them all; only the best are worth keeping.
    if (candidates.length > 2 * limit) {
      candidates = candidates.sort(byMaturity).slice(0, limit)
    }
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

/** Page by page in the order of the due times, so that the screen stays responsive. */
async function* readCandidates(
  { scope, excludeIds, excludeFronts }: FillerQuery,
  firstDueAt: number,
  lastDueAt: number,
): AsyncGenerator<Card[]> {
  if (scope.roots.size === 0) return
  const ids = await db.cards
    .where('nextReviewAt')
    .between(firstDueAt, lastDueAt, true, true)
    .primaryKeys()
  const wanted = excludeIds ? ids.filter((id) => !excludeIds.has(id)) : ids
  for (let start = 0; start < wanted.length; start += FILLER_PAGE_SIZE) {
    const page = await db.cards.bulkGet(wanted.slice(start, start + FILLER_PAGE_SIZE))
    yield page.filter(
      (card) =>
        card !== undefined &&
        card.type === CardType.Review &&
        card.queue === CardQueue.Review &&
        !excludeFronts?.has(normalizeFront(card.front)) &&
        scope.roots.has(scope.resolveRoot(card.deckId)),
    ) as Card[]
  }
}

function byMaturity(a: Card, b: Card): number {
  return b.stability - a.stability || a.lapses - b.lapses || a.nextReviewAt - b.nextReviewAt
}
