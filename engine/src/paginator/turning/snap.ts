import { clamp } from '../../shared/clamp'
import { pageZoom } from '../../shared/pageZoom'
import type { TouchState } from '../../shared/renderer'
import { nextFrame } from '../animation'
import { currentPage, isScrolled, pageCount, pageLength, position, writePosition } from '../flow'
import { setOverflow } from '../layoutPass'
import { adjacentIndex } from '../neighbours'
import { align, moveToPage } from '../place/moves'
import type { PaginatorState } from '../state'
import { enterAdjacent, isAtEnd, isAtStart } from './pageTurns'

/** Px/ms: a faster release turns the page however short the way was. */
const FLICK_SPEED = 0.22

/** After a finger has left the track, brings it to rest on a page and the sequence to its end. */
export async function settleSwipe(
  state: PaginatorState,
  sequence: TouchState | null,
): Promise<void> {
  const { touch } = state
  try {
    const isZoomed = pageZoom() > 1
    if (!sequence || touch.sequence !== sequence || isZoomed || state.promotion) return
    await snap(state, sequence.vx, sequence.vy, sequence)
  } finally {
    // A finger that came down meanwhile has a sequence of its own.
    if (touch.sequence === sequence) touch.sequence = null
    align(state)
  }
}

export async function snap(
  state: PaginatorState,
  vx: number,
  vy: number,
  sequence: TouchState | null = state.touch.sequence,
): Promise<void> {
  const { scroll, parts } = state
  const length = pageLength(state)
  if (isScrolled(state) || scroll.snapping || scroll.turning) return
  if (!pageCount(state) || !length) return
  const { vertical, rtl } = state.writing
  // Right-to-left text goes on to the left, where a finger brings it in by moving to the right.
  const speed = vertical ? vy : rtl ? -vx : vx
  scroll.snapping = true
  cancelAnimationFrame(scroll.reportFrame)
  // Without its own scrolling the track keeps no momentum that could carry it on.
  parts.container.style.overflow = 'hidden'
  writePosition(state, position(state))
  try {
    // A tap has not moved the track, but the link under it may have.
    const startPage = sequence?.direction === 'none' ? undefined : sequence?.startPage
    const page = choosePage(state, speed, startPage)
    const arrived = await moveToPage(state, page, { reason: 'snap', speed })
    if (!arrived) return
    const direction = page <= 0 ? -1 : page >= pageCount(state) - 1 ? 1 : 0
    if (direction !== 0) await enterAdjacent(state, direction)
  } finally {
    scroll.snapping = false
    setOverflow(state)
  }
  await nextFrame()
  align(state)
}

/** At most one page from where the finger began, and never beyond the ends of the book. */
function choosePage(state: PaginatorState, speed: number, startPage?: number): number {
  const last = pageCount(state) - 1
  let current = currentPage(state)
  if (isAtStart(state)) current = Math.max(1, current)
  if (isAtEnd(state)) current = Math.min(last - 1, current)
  const start = startPage ?? current
  const drag = current - start
  let page = start
  if (drag > 0 && speed >= -FLICK_SPEED) page = start + 1
  else if (drag < 0 && speed <= FLICK_SPEED) page = start - 1
  else if (drag === 0 && Math.abs(speed) > FLICK_SPEED) page = start + Math.sign(speed)

  page = clamp(page, 0, last)
  if (page <= 0 && adjacentIndex(state, -1) === null) return start
  if (page >= last && adjacentIndex(state, 1) === null) return start
  return page
}
