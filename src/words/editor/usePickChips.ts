/*
 * Animates chips on their way into a strip and holds removed ones until they have faded. `flyIn`
 * just records where a flight starts; the layout effect begins it once the new chip can be
 * measured, and its end clears the record and scrolls the strip. The caller has to attach
 * `stripRef` and mark each chip with `data-pick-chip`.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { prefersReducedMotion, scrollBehavior } from '../../utils/mediaPreferences'
import { type BasketItem, withoutSense } from './senseChoice'

interface Flight {
  finished: Promise<unknown>
  cancel: () => void
}

const FLIGHT_MS = 320
const FADE_OUT_MS = 160
/**
 * Already finished, so a chip that does not fly still goes through the same cleanup.
 */
const NO_FLIGHT: Flight = { finished: Promise.resolve(), cancel() {} }

/** How chips come into the pick bar and leave it. */
export function usePickChips() {
  const stripRef = useRef<HTMLDivElement>(null)
  const [starts, setStarts] = useState<{ key: string; element: HTMLElement }[]>([])
  const [leaving, setLeaving] = useState<BasketItem[]>([])
  const [flights] = useState(() => new Map<string, Flight>())

  // A flight needs its target, which exists only after the render that follows the choice.
  useLayoutEffect(() => {
    const strip = stripRef.current
    for (const { key, element } of starts) {
      // `starts` still holds the running flights when another one is added.
      if (flights.has(key)) continue
      const flight = flyPickChip(element, strip?.querySelector(`[data-pick-chip="${key}"]`))
      flights.set(key, flight)
      flight.finished.then(() => {
        flights.delete(key)
        setStarts((all) => all.filter((start) => start.key !== key))
        strip?.scrollTo({ left: strip.scrollWidth, behavior: scrollBehavior() })
      })
    }
  }, [starts, flights])
  useEffect(
    () => () => {
      // The copies lie in the body, outside React's tree, so unmounting alone would not remove
      // them.
      for (const flight of flights.values()) flight.cancel()
    },
    [flights],
  )

  return {
    stripRef,
    leaving,
    flyingKeys: starts.map(({ key }) => key),
    flyIn: (key: string, element: HTMLElement) => setStarts([...starts, { key, element }]),
    fadeOut(item: BasketItem) {
      flights.get(item.key)?.cancel()
      // A key is listed once, even if its chip fades again before the first fade is over.
      setLeaving([...withoutSense(leaving, item.key), item])
      // Compares objects, not keys, so an earlier timer spares a newer item with the same key.
      setTimeout(() => setLeaving((all) => all.filter((other) => other !== item)), FADE_OUT_MS)
    },
  }
}

/** Lets a copy of the chip fly from `start` to the chip's own place. */
function flyPickChip(start: Element, chip: Element | null | undefined): Flight {
  if (prefersReducedMotion() || !start.isConnected || !chip?.isConnected) return NO_FLIGHT
  const from = start.getBoundingClientRect()
  const to = chip.getBoundingClientRect()
  // Centres the copy on the start: a 24 px chip on a 40 px start at 100 begins at 108.
  const top = from.top + (from.height - to.height) / 2

  const copy = chip.cloneNode(true) as HTMLElement
  copy.dataset.flying = ''
  copy.inert = true
  copy.style.inset = `${top}px auto auto ${from.left}px`
  document.body.append(copy)
  const arrival = `translate(${to.left - from.left}px, ${to.top - top}px) scale(0.96)`
  const animation = copy.animate(
    { transform: ['none', arrival], opacity: [1, 0.9] },
    { duration: FLIGHT_MS, easing: 'cubic-bezier(0.22, 0.8, 0.36, 1)', fill: 'forwards' },
  )
  // Cancelling rejects `finished`. Using `remove` for both outcomes deletes the copy either way
  // and lets the cleanup in the hook run.
  const remove = () => copy.remove()
  return { finished: animation.finished.then(remove, remove), cancel: () => animation.cancel() }
}
