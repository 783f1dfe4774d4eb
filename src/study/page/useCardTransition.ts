import { useEffect, useEffectEvent, useState } from 'react'

interface CardTransitionOptions {
  onCardChange?: () => void
  onUnflip?: () => void
}

/** Counts the cards that have come on screen, and tells when one comes or is turned face up. */
export function useCardTransition(
  cardId: number | null | undefined,
  isFlipped: boolean,
  { onCardChange, onUnflip }: CardTransitionOptions = {},
): { cardKey: number; triggerRateAnimation: (rate: () => void) => void } {
  const [last, setLast] = useState<{ cardId: number | null; cardKey: number }>({
    cardId: null,
    cardKey: 0,
  })
  if (cardId != null && cardId !== last.cardId) setLast({ cardId, cardKey: last.cardKey + 1 })

  const { cardKey } = last
  const changed = useEffectEvent(() => onCardChange?.())
  const unflipped = useEffectEvent(() => onUnflip?.())
  useEffect(() => {
    if (cardKey > 0) changed()
  }, [cardKey])
  useEffect(() => {
    if (!isFlipped) unflipped()
  }, [isFlipped])
  return { cardKey, triggerRateAnimation }
}

/** A card leaves without an animation of its own, so what follows it begins at once. */
function triggerRateAnimation(rate: () => void): void {
  rate()
}
