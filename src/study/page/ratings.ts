export interface RatingLook {
  ease: number
  label: string
  colour: string
}

/** The four answers, from forgotten to easy. */
export const RATINGS = [
  { ease: 0, label: '重来', colour: 'var(--rate-again)' },
  { ease: 2, label: '困难', colour: 'var(--rate-hard)' },
  { ease: 3, label: '良好', colour: 'var(--rate-good)' },
  { ease: 5, label: '简单', colour: 'var(--rate-easy)' },
] as const satisfies RatingLook[]

/** How a rating is shown; an ease that no button gives counts as "good". */
export function ratingOf(ease: number): RatingLook {
  return RATINGS.find((rating) => rating.ease === ease) ?? RATINGS[2]
}
