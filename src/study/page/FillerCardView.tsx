import { type ReactNode, useState } from 'react'
import { STUDY_MARK_ID, StudyFace } from '../../cards/face/StudyFace'
import type { Card } from '../../db/schema'
import { RateButton } from './RateButton'
import { RATINGS } from './ratings'

interface FillerCardViewProps {
  card: Card
  /** What the card's back tells in detail. */
  detail: ReactNode
  /** Moves on to the next filler card. */
  onNext: () => void
}

/** A card to look at while the real ones wait; whatever is answered, nothing is rated. */
export function FillerCardView({ card, detail, onNext }: FillerCardViewProps) {
  const [flippedId, setFlippedId] = useState<number | null>(null)
  return (
    <div className="study-card">
      <StudyFace
        key={card.id}
        card={card}
        isFlipped={flippedId === card.id}
        onFlip={() => setFlippedId(card.id)}
        detail={detail}
        mark={
          <span id={STUDY_MARK_ID} className="pill study-filler-mark" title="补位 · 不计入进度">
            <i className="dot" />
            补位
            <span className="sr-only"> · 不计入进度</span>
          </span>
        }
        tray={RATINGS.map(({ ease, key, label, colour }) => (
          <RateButton
            key={ease}
            label={label}
            fill={colour}
            pressed={false}
            usual={key === 'good'}
            onRate={onNext}
          />
        ))}
      />
    </div>
  )
}
