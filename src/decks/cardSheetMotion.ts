/** The sheet is gone this long after closing has begun. */
export const CARD_SHEET_CLOSE_MS = 260

/** From looking at a card to editing it on the full screen, and back. */
export const CARD_SHEET_EXPAND_MS = 300
export const CARD_SHEET_COLLAPSE_MS = 280

/** The thumb of the sheet's selector is squashed while it moves, for 320 ms. */
export const SEGMENT_SQUASH_KEYFRAMES: Keyframe[] = [
  { transform: 'scale(1, 1)' },
  { transform: 'scale(1.07, 0.94)', offset: 0.25 },
  { transform: 'scale(1.03, 0.975)', offset: 0.55 },
  { transform: 'scale(1.01, 0.99)', offset: 0.8 },
  { transform: 'scale(1, 1)' },
]
