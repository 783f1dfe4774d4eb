import { addDays, startOfDay } from '../../utils/time/days'
import { pickCardsOfDecks } from '../cards/cards'
import { createRootResolver } from '../decks/deckPaths'
import { collectBookRootDeckIds } from '../decks/studyScope'
import { type Card, CardQueue, CardType, type Deck, db } from '../schema'
import { getRevlogsInRange } from './reviewLog'

/** Cards that may fill a short wait: due in the coming days, or long established. */
export type FillerSource = 'future' | 'mature'

const FILLER_FUTURE_WINDOW_DAYS = 30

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
  /** Return only the first cards. */
  limit?: number
}

export function buildFillerScope(decks: Deck[], rootIds: readonly number[] = []): FillerScope {
  const roots = new Set(rootIds.length > 0 ? rootIds : collectBookRootDeckIds(decks))
  return { roots, resolveRoot: roots.size > 0 ? createRootResolver(decks) : () => -1 }
}

function normalizeFront(front: string): string {
  return front.trim().toLowerCase()
}

/** The cards studied today and their fronts; a word may stand on cards of several decks. */
async function fetchTodayStudied(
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
async function fetchFutureReviewCandidates(query: FillerQuery): Promise<Card[]> {
  const { now, futureWindowDays = FILLER_FUTURE_WINDOW_DAYS, limit = NO_LIMIT } = query
  if (query.scope.roots.size === 0) return []
  const tomorrow = addDays(startOfDay(now), 1)
  const lastDay = addDays(tomorrow, Math.max(1, futureWindowDays))
  const coming = () => db.cards.where('nextReviewAt').between(tomorrow, lastDay, true, true)
  const soonest = await coming()
    .limit(2 * limit)
    .toArray()
  const first = soonest.filter((card) => isCandidate(card, query))
  if (first.length >= limit || soonest.length < 2 * limit) return first.slice(0, limit)

  // Too many cards of other decks stand between.
  const candidates: Card[] = []
  await visitCandidates(await coming().primaryKeys(), query, (cards) => {
    candidates.push(...cards)
    return candidates.length < limit
  })
  return candidates.slice(0, limit)
}

/** Reviews from tomorrow on, the most stable first. */
async function fetchMatureReviewCandidates(query: FillerQuery): Promise<Card[]> {
  const { now, limit = NO_LIMIT } = query
  if (query.scope.roots.size === 0) return []
  const tomorrow = addDays(startOfDay(now), 1)
  const ids = await db.cards.where('nextReviewAt').aboveOrEqual(tomorrow).primaryKeys()
  let candidates: Card[] = []
  // Only reading them all shows the stable ones, but what falls behind need not be kept.
  await visitCandidates(ids, query, (cards) => {
    candidates.push(...cards)
    if (candidates.length > 2 * limit) candidates = candidates.sort(byMaturity).slice(0, limit)
    return true
  })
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

/**
 * Calls `visit` with the candidates among the cards, in pages, so that the screen stays responsive,
 * until it returns false.
 */
async function visitCandidates(
  cardIds: number[],
  query: FillerQuery,
  visit: (cards: Card[]) => boolean,
): Promise<void> {
  const { roots, resolveRoot } = query.scope
  const deckIds = await db.decks.toCollection().primaryKeys()
  const inScope = deckIds.filter((id) => roots.has(resolveRoot(id)))
  const ids = await pickCardsOfDecks(cardIds, inScope)
  for (let start = 0; start < ids.length; start += FILLER_PAGE_SIZE) {
    const page = await db.cards.bulkGet(ids.slice(start, start + FILLER_PAGE_SIZE))
    const cards = page.filter((card) => card !== undefined)
    if (!visit(cards.filter((card) => isCandidate(card, query)))) return
  }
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
