import { parseJsonRecord } from '../../utils/json'
import { addDays, DAY_MS, daysBetween, startOfDay } from '../../utils/time/days'
import { type Card, CardType, db } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting, writeSetting } from '../settings'

/**
 * When more cards are overdue than the user comfortably reviews in a day, the surplus is spread
 * over the next week. A setting remembers the postponed cards: lists of card ids under the number of
 * days by which each was postponed. Lists of different days share keys, so when a card falls due is
 * read from the card alone.
 */
const POSTPONED = SETTINGS.postponedCards

const SPREAD_DAYS = 7
const FORECAST_DAYS = 30

interface OverduePlan {
  reviewCards: Card[]
  /** The cards least in danger of being forgotten, the most endangered of them first. */
  postponed: Card[]
}

/** Chooses which of the due cards are reviewed today. */
export function planOverdue(
  learningCards: readonly Card[],
  otherCards: readonly Card[],
  comfortableLoad: number,
  now: number,
): OverduePlan {
  const today = startOfDay(now)
  const dueToday = otherCards.filter((card) => card.nextReviewAt >= today)
  const overdue = [
    ...otherCards.filter((card) => card.nextReviewAt < today),
    ...learningCards.filter((card) => card.lastReviewAt > 0 && card.nextReviewAt < today),
  ]
  const capacity = Math.max(0, comfortableLoad - dueToday.length)
  let kept = overdue
  let postponed: Card[] = []
  if (overdue.length > capacity) {
    const recall = new Map(overdue.map((card) => [card, retrievability(card, now)]))
    const byRecall = [...overdue].sort((a, b) => recall.get(a)! - recall.get(b)!)
    kept = byRecall.slice(0, capacity)
    postponed = byRecall.slice(capacity)
  }
  const reviewCards = [...dueToday, ...kept].filter((card) => card.type === CardType.Review)
  return { reviewCards, postponed }
}

/** Gives the cards due times over the next week. Runs in the caller's transaction on cards and settings. */
export async function postponeCards(cards: readonly Card[], now: number): Promise<void> {
  const today = startOfDay(now)
  const tomorrow = addDays(today, 1)
  const setting = await readSetting(POSTPONED)
  const lists = parsePostponed(setting)
  // A card postponed earlier stays listed only while it is still due on a later day.
  const listed = [...parseRedistributedIds(setting)]
  const found = await db.cards.bulkGet(listed)
  const waiting = new Set(listed.filter((_, i) => (found[i]?.nextReviewAt ?? 0) >= tomorrow))
  for (const card of cards) waiting.add(card.id)

  const changes = cards.map((card, i) => {
    const days = Math.floor((i / cards.length) * SPREAD_DAYS) + 1
    const ids = lists.get(String(days)) ?? new Set()
    lists.set(String(days), ids.add(card.id))
    return { key: card.id, changes: { nextReviewAt: addDays(today, days) } }
  })
  await db.cards.bulkUpdate(changes)

  const kept = [...lists]
    .map(([days, ids]) => [days, [...ids].filter((id) => waiting.has(id))] as const)
    .filter(([, ids]) => ids.length > 0)
  await writeSetting(POSTPONED, JSON.stringify(Object.fromEntries(kept)))
}

export function getPostponedSetting(): Promise<string> {
  return readSetting(POSTPONED)
}

/** The ids of all postponed cards that the setting lists. */
export function parseRedistributedIds(value: string | null): Set<number> {
  return new Set([...parsePostponed(value).values()].flatMap((ids) => [...ids]))
}

/** A backup may bring a damaged setting, which must not keep the day from beginning. */
function parsePostponed(value: string | null): Map<string, Set<number>> {
  const lists = new Map<string, Set<number>>()
  for (const [days, ids] of Object.entries(parseJsonRecord(value) ?? {})) {
    if (Array.isArray(ids)) lists.set(days, new Set(ids.filter((id) => typeof id === 'number')))
  }
  return lists
}

/** Which of the cards were postponed, by the number of days after today on which they fall due. */
export function buildRedistributedByDay(
  cards: readonly Pick<Card, 'id' | 'nextReviewAt'>[],
  value: string | null,
  now = Date.now(),
): Map<number, Set<number>> {
  const postponed = parseRedistributedIds(value)
  const byDay = new Map<number, Set<number>>()
  for (const { id, nextReviewAt } of cards) {
    if (nextReviewAt <= 0 || !postponed.has(id)) continue
    const day = daysBetween(now, nextReviewAt)
    if (day < 1 || day > FORECAST_DAYS) continue
    const ids = byDay.get(day) ?? new Set()
    byDay.set(day, ids.add(id))
  }
  return byDay
}

/**
 * How likely the card is still remembered. This is the older forgetting curve with its fixed decay,
 * not the one that schedules ratings: the postponed cards must not change with its parameters.
 */
function retrievability({ stability, lastReviewAt }: Card, now: number): number {
  if (stability === 0) return 0
  const days = Math.max(0, now - lastReviewAt) / DAY_MS
  return Number(((1 + ((19 / 81) * days) / stability) ** -0.5).toFixed(8))
}
