/*
 * Keeps a list's current row in the middle of the surrounding sheet until the user touches the
 * scroll area, and reports how the list lies in it. Size changes run `update`, which centres and
 * then measures, while scroll events only measure. The results drive a button that jumps between
 * top and bottom, and a hint whether the current row is out of view above or below. The rows are
 * found by their data attributes, so the lists must set these for the hook to work.
 */
import { animate } from 'motion/react'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { watchSize } from '../../../ui/watchSize'
import { prefersReducedMotion } from '../../../utils/mediaPreferences'
import { sheetScrollerOf } from '../ReaderSheet'

/**
 * Up to 8 hidden pixels do not count as overflow, and the end counts as reached 8 pixels early:
 * with 500 hidden, from a scrollTop of 492.
 */
const SLACK_PX = 8
/**
 * A row of which 2 pixels or fewer still show counts as out of view.
 */
const SLIVER_PX = 2
const SCROLL_SECONDS = 0.45
const EASE_IN_OUT_CUBIC = [0.65, 0, 0.35, 1] as const

/** Centres the list's current item in the sheet's scroll area and follows the scrolling from there. */
export function useListScroll(listRef: RefObject<HTMLElement | null>) {
  // Separate values, so that the long list renders again only when one of them changes.
  const [overflows, setOverflows] = useState(false)
  const [atEnd, setAtEnd] = useState(false)
  const [currentRow, setCurrentRow] = useState<'above' | 'below' | 'none'>('none')
  const motion = useRef<{ stop: () => void }>(null)

  useLayoutEffect(() => {
    const list = listRef.current
    const scroller = sheetScrollerOf(list)
    if (!list || !scroller) return
    // Set by the first pointer press, wheel turn or key press and not cleared while this effect
    // lasts, so later size changes no longer pull the list back.
    let touched = false
    const measure = () => {
      const hidden = scroller.scrollHeight - scroller.clientHeight
      setOverflows(hidden > SLACK_PX)
      setAtEnd(scroller.scrollTop >= hidden - SLACK_PX)
      setCurrentRow(placeOf(list.querySelector('[data-current]'), scroller))
    }
    const update = () => {
      // Centring comes first, so that the measurement describes the new scroll position.
      if (!touched) centreCurrent(list, scroller)
      measure()
    }
    const listening = new AbortController()
    const options = { signal: listening.signal, passive: true }
    scroller.addEventListener('scroll', measure, options)
    for (const input of ['pointerdown', 'wheel', 'keydown']) {
      scroller.addEventListener(input, () => (touched = true), options)
    }
    scroller.scrollTop = 0
    // The sheet may still be growing to its height; the centre moves along until the user takes over.
    const stopWatching = watchSize(update, scroller, list)
    return () => {
      stopWatching()
      listening.abort()
      motion.current?.stop()
    }
  }, [listRef])

  function scrollToOtherEnd(): void {
    const scroller = sheetScrollerOf(listRef.current)
    if (!scroller) return
    const target = atEnd ? 0 : scroller.scrollHeight - scroller.clientHeight
    // A second press during the animation would otherwise leave two of them writing the scroll
    // position.
    motion.current?.stop()
    motion.current = animate(scroller.scrollTop, target, {
      duration: prefersReducedMotion() ? 0 : SCROLL_SECONDS,
      ease: EASE_IN_OUT_CUBIC,
      onUpdate: (top) => scroller.scrollTo({ top }),
    })
  }

  return { overflows, atEnd, currentRow, scrollToOtherEnd }
}

function centreCurrent(list: HTMLElement, scroller: HTMLElement): void {
  // If no row is current itself, an element marked as the current group takes its place.
  const current = list.querySelector('[data-current]') ?? list.querySelector('[data-current-group]')
  if (!current) return
  const { top, height } = current.getBoundingClientRect()
  const area = scroller.getBoundingClientRect()
  // Moves by the distance between the two centres. A row 40 high at top 700, in an area 600 high
  // at top 100, adds 700 - 100 - 280 = 320. The browser limits the result, so rows near either end
  // stay off centre.
  scroller.scrollTop += top - area.top - (area.height - height) / 2
}

function placeOf(row: Element | null, scroller: HTMLElement) {
  if (!row) return 'none'
  const { top, bottom } = row.getBoundingClientRect()
  const area = scroller.getBoundingClientRect()
  if (bottom <= area.top + SLIVER_PX) return 'above'
  return top >= area.bottom - SLIVER_PX ? 'below' : 'none'
}
