/*
 * Lists the cards due on one day, soonest first. The due-time index yields the cards, then their
 * decks and the postponed setting are read together to give each card a deck name and a moved
 * mark.
 */
import { dayRange } from '../days'
import { type Card, db } from '../schema'
import { buildRedistributedByDay, getPostponedSetting } from './overdue'

const UNNAMED_DECK_NAME = '未命名牌组'

export interface ForecastDayCard {
  card: Card
  deckName: string
  /** Moved to this day because too many cards were overdue. */
  redistributed: boolean
}

/** The cards that fall due on a day. */
export async function fetchForecastDayCards(
  dayKey: string,
  now = Date.now(),
): Promise<ForecastDayCard[]> {
  const { start, end } = dayRange(dayKey)
  // Suspended cards hold -1, which the lower bound keeps out; a card due exactly at `end` is left
  // out.
  const due = db.cards.where('nextReviewAt').between(Math.max(1, start), end)
  const cards = await due.toArray()
  if (cards.length === 0) return []

  const deckIds = [...new Set(cards.map(({ deckId }) => deckId))]
  const [decks, postponed] = await Promise.all([db.decks.bulkGet(deckIds), getPostponedSetting()])
  // `bulkGet` answers in the order of the ids; a missing deck or a blank name gets the fallback
  // below.
  const names = new Map(deckIds.map((id, i) => [id, decks[i]?.name.trim()]))
  const redistributed = new Set(
    [...buildRedistributedByDay(cards, postponed, now).values()].flatMap((ids) => [...ids]),
  )
  return cards
    .sort((a, b) => a.nextReviewAt - b.nextReviewAt || a.id - b.id)
    .map((card) => ({
      card,
      deckName: names.get(card.deckId) || UNNAMED_DECK_NAME,
      redistributed: redistributed.has(card.id),
    }))
}
