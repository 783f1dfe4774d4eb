import { type Card, CardType, isSuspended, MATURITY_SECS } from '../db/database'

type CardState = 'new' | 'learning' | 'relearning' | 'young' | 'mature' | 'suspended'

export const CARD_TYPE_LABELS: Record<CardType, string> = {
  [CardType.New]: '新卡',
  [CardType.Learn]: '学习中',
  [CardType.Review]: '复习',
  [CardType.Relearn]: '重学',
}

/** Style variables, for charts and marks. */
const CARD_STATE_COLORS: Record<CardState, string> = {
  new: '--card-new',
  learning: '--card-learning',
  relearning: '--card-relearning',
  young: '--card-young',
  mature: '--card-mature',
  suspended: '--card-suspended',
}

/** Colours for the marks in the list of a deck. */
export const DECK_CARD_STATE_COLORS = Object.fromEntries(
  Object.entries(CARD_STATE_COLORS).map(([state, variable]) => [state, `var(${variable})`]),
) as Record<CardState, string>

/** The style variable of how far a card is learned, whether it is suspended or not. */
export function cardStateColor(card: Pick<Card, 'type' | 'interval'>): string {
  return CARD_STATE_COLORS[learnedState(card)]
}

/** The colour of a card's mark in the list of a deck. */
export function deckCardStateColor(card: Pick<Card, 'type' | 'interval' | 'nextReviewAt'>): string {
  return DECK_CARD_STATE_COLORS[isSuspended(card) ? 'suspended' : learnedState(card)]
}

function learnedState({ type, interval }: Pick<Card, 'type' | 'interval'>): CardState {
  if (type === CardType.Learn) return 'learning'
  if (type === CardType.Relearn) return 'relearning'
  if (type === CardType.Review) return interval >= MATURITY_SECS ? 'mature' : 'young'
  return 'new'
}
