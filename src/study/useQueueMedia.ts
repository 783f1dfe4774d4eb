import { useEffect, useRef } from 'react'
import type { Card } from '../db/schema'
import { preloadCardAudio, preloadCardImages } from './card/cardMedia'
import { collectImageRefs, collectSoundRefs } from './card/mediaNames'

/** So few cards are searched in one go that a long queue never holds up the page. */
const CARDS_AT_ONCE = 20

/** Looks up the sounds and pictures of the queue's cards, so that each is complete when it comes. */
export function useQueueMedia(queue: readonly Card[]): void {
  const seen = useRef(new Set<number>())
  const lastRun = useRef<Promise<void>>(Promise.resolve())
  useEffect(() => {
    const fresh = queue.filter(({ id }) => !seen.current.has(id))
    if (fresh.length === 0) return
    for (const { id } of fresh) seen.current.add(id)
    // What can't be looked up now is loaded with its card.
    lastRun.current = lastRun.current.then(() => preload(fresh)).catch(() => {})
  }, [queue])
}

async function preload(cards: Card[]): Promise<void> {
  for (let start = 0; start < cards.length; start += CARDS_AT_ONCE) {
    const some = cards.slice(start, start + CARDS_AT_ONCE)
    await Promise.all([
      preloadCardAudio(collectSoundRefs(some)),
      preloadCardImages(collectImageRefs(some)),
    ])
  }
}
