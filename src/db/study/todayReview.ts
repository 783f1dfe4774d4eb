/*
 * Lists the cards rated today, one entry each, in the order of their first rating. The review log
 * is folded into a summary per card first; the cards are then read by id, and those outside the
 * scope drop out because only the card tells its deck.
 */
import { todayRange } from '../days'
import { getDescendantDeckIds } from '../decks/decks'
import { getScopeDeckIds } from '../decks/studyScope'
import { type Card, db } from '../schema'

/** A card rated today. */
export interface TodayReview {
  card: Card
  count: number
  firstAt: number
  lastAt: number
  lastEase: number
}

/** Every card of the scope that was rated today: of whole root decks, or of one deck and those below. */
export async function getTodayReview(
  scope: number | number[],
  now = Date.now(),
): Promise<TodayReview[]> {
  const { start, end } = todayRange(now)
  const logs = await db.revlogs.where('reviewAt').between(start, end).toArray()
  if (logs.length === 0) return []
  // Ascending time lets the loop keep the first entry's time and overwrite the last: ease 0 at
  // 9:00 and 3 at 9:10 give count 2, firstAt 9:00 and lastEase 3.
  logs.sort((a, b) => a.reviewAt - b.reviewAt || a.id - b.id)

  const ratings = new Map<number, Omit<TodayReview, 'card'>>()
  for (const { cardId, reviewAt, ease } of logs) {
    const earlier = ratings.get(cardId)
    ratings.set(cardId, {
      count: (earlier?.count ?? 0) + 1,
      firstAt: earlier?.firstAt ?? reviewAt,
      lastAt: reviewAt,
      lastEase: ease,
    })
  }

  const [cards, deckIds] = await Promise.all([
    db.cards.bulkGet([...ratings.keys()]),
    Array.isArray(scope)
      ? getScopeDeckIds(scope)
      : getDescendantDeckIds(scope).then((below) => [scope, ...below]),
  ])
  const inScope = new Set(deckIds)
  // A card deleted since its rating comes back as undefined and is left out.
  return cards
    .flatMap((card) => (card && inScope.has(card.deckId) ? { card, ...ratings.get(card.id)! } : []))
    .sort((a, b) => a.firstAt - b.firstAt || a.card.id - b.card.id)
}
