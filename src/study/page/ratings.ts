import { EASE_KEYS, EASE_LABELS } from '../../reviews/reviewHistory'

function ratingFor(ease: number) {
  const key = EASE_KEYS[ease]!
  return { ease, key, label: EASE_LABELS[ease]!, colour: `var(--rate-${key})` }
}

/** The four answers, from forgotten to easy. */
export const RATINGS = [0, 2, 3, 5].map(ratingFor)

/** How a rating is shown; an ease that no button gives counts as "good". */
export function ratingOf(ease: number) {
  return ratingFor(ease in EASE_KEYS ? ease : 3)
}
