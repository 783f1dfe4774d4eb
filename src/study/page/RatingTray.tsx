import type { Card } from '../../db/schema'
import { previewIntervals } from '../../db/study/scheduler'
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
  const intervals = previewIntervals(card)
  return RATINGS.map(({ ease, key, label, colour }) => (
    <RateButton
      key={ease}
      label={label}
      interval={intervals[key]}
      fill={colour}
      variant="light"
      pressed={pressed === ease}
      usual={key === 'good'}
      onRate={() => onRate(ease)}
    />
  ))
}
