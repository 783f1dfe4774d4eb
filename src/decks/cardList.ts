/** Height of one card in a deck's list, in pixels. */
export const CARD_ROW_HEIGHT = 46

/** From this many cards on only the visible ones are drawn. */
export const VIRTUAL_LIST_THRESHOLD = 100

/** Stands for a deck that has not been read yet; a missing one is null. */
export const DECK_PENDING = 'deck-pending'
