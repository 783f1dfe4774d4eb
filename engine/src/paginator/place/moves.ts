import { clamp } from '../../shared/clamp'
import type { RelocateReason } from '../../shared/renderer'
import { glide, springTo } from '../animation'
import { currentPage, isScrolled, pageLength, position, writePosition } from '../flow'
import type { PaginatorState } from '../state'
import { settle } from './settle'

interface MoveOptions {
  reason?: RelocateReason
  /** Ignored when the element has no `animated` attribute: the move then happens at once. */
  animated?: boolean
  /** Take over the speed of a finger, in px/ms along the text, whatever the attribute says. */
  speed?: number
}

/** Stops a running animation where it is; a card that was on its way is there at once. */
export function stopMoves(state: PaginatorState): void {
  state.cards.layer?.interrupt()
  state.scroll.moves.cancel()
  state.scroll.animating = false
}

/**
 * Brings the viewport to a distance from the container's start and reports the place. False when a
 * newer move or a finger on the page stopped it: the place is then theirs to report.
 */
export async function moveTo(
  state: PaginatorState,
  distance: number,
  { reason, animated = false, speed }: MoveOptions = {},
): Promise<boolean> {
  stopMoves(state)
  const from = position(state)
  const shift = followText(state)
  const far = Math.abs(from - distance) > 1
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  const wished = speed !== undefined || (animated && state.host.hasAttribute('animated') && !isCalm)
  // A page in the background gets no frames to animate in.
  if (far && wished && !document.hidden) {
    const isWanted = state.scroll.moves.begin()
    const render = (value: number) => writePosition(state, value + shift())
    state.scroll.animating = true
    const arrived =
      speed === undefined
        ? await glide(from, distance, glideTime(state, distance - from), render, isWanted)
        : await springTo(from, distance, speed, render, isWanted)
    if (!arrived) return false
    state.scroll.animating = false
  }
  if (far) writePosition(state, distance + shift())
  settle(state, reason)
  return true
}

export function moveToPage(
  state: PaginatorState,
  page: number,
  options?: MoveOptions,
): Promise<boolean> {
  return moveTo(state, page * pageLength(state), options)
}

/** How far the text has been pushed along since the call, by chapters that came in before it. */
function followText(state: PaginatorState): () => number {
  const element = state.view?.element
  if (!element || !isScrolled(state)) return () => 0
  const start = element.offsetTop
  return () => (element.isConnected ? element.offsetTop - start : 0)
}

/** One page takes 360 ms. */
function glideTime(state: PaginatorState, distance: number): number {
  const pages = Math.abs(distance) / (pageLength(state) || 1)
  return clamp(360 * pages, 260, 460)
}

/** The track never rests between two pages. */
export function align(state: PaginatorState): void {
  if (state.touch.sequence || state.scroll.snapping || state.scroll.animating) return
  if (isBetweenPages(state)) writePosition(state, currentPage(state) * pageLength(state))
}

export function isBetweenPages(state: PaginatorState): boolean {
  if (isScrolled(state)) return false
  return Math.abs(position(state) - currentPage(state) * pageLength(state)) > 1
}
