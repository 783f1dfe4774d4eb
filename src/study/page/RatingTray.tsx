import { previewIntervals } from '../../db/scheduler'
import type { Card } from '../../db/schema'
import { RateButton } from './RateButton'
import { RATINGS } from './ratings'

interface RatingTrayProps {
  card: Card
  /** The ease that is being written. */
  pressed: number | null
  onRate: (ease: number) => void
}

/** The four answers, each with the time after which the card would come back. */
export function RatingTray({ card, pressed, onRate }: RatingTrayProps) {
  const { again, hard, good, easy } = previewIntervals(card)
  const intervals = [again, hard, good, easy]
  return RATINGS.map(({ ease, label, colour }, at) => (
    <RateButton
      key={ease}
      label={label}
      interval={intervals[at]}
      fill={colour}
      variant="light"
      pressed={pressed === ease}
      onRate={() => onRate(ease)}
    />
  ))
}
