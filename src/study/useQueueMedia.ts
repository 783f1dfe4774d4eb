import { useEffect, useRef } from 'react'
import { preloadCardMedia } from '../cards/media/cardMedia'
import type { Card } from '../db/schema'

/** Cards searched in one go: few enough that a long queue never blocks the page. */
const CARDS_AT_ONCE = 20

/** Looks up the sounds and pictures of the queue's cards, so that each is complete when it comes. */
export function useQueueMedia(queue: readonly Card[]): void {
  const seen = useRef(new Set<number>())
  const waiting = useRef<Card[]>([])
  const running = useRef(false)

  useEffect(() => {
    for (const card of queue) {
      if (seen.current.has(card.id)) continue
      seen.current.add(card.id)
      waiting.current.push(card)
    }
    if (running.current || waiting.current.length === 0) return
    running.current = true
    preload(waiting.current).finally(() => {
      running.current = false
    })
  }, [queue])

  // Drop pending preloads on unmount.
  useEffect(() => () => void waiting.current.splice(0), [])
}

/** Preloads the list from its start; cards may be added meanwhile. */
async function preload(cards: Card[]): Promise<void> {
  while (cards.length > 0) await preloadCardMedia(cards.splice(0, CARDS_AT_ONCE))
}
