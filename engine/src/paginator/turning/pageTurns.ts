import { clamp } from '../../shared/clamp'
import { lineHeightOf } from '../../shared/lineHeight'
import type { TouchState } from '../../shared/renderer'
import { wait } from '../animation'
import {
  currentPage,
  isScrolled,
  lastPosition,
  pageCount,
  pageLength,
  position,
  runsBackwards,
  WALL_TOL,
  writePosition,
} from '../flow'
import { navigateOnward } from '../navigation'
import { adjacentIndex, type Direction, indexBeyond, side } from '../neighbours'
import { align, moveTo, moveToPage } from '../place/moves'
import type { PaginatorState } from '../state'

export function isAtStart(state: PaginatorState): boolean {
  if (adjacentIndex(state, -1) !== null) return false
  return isScrolled(state) ? position(state) <= 1 : pageCount(state) > 2 && currentPage(state) <= 1
}

export function isAtEnd(state: PaginatorState): boolean {
  // In scrolled flow the last chapter can be too short to become the current one.
  if (indexBeyond(state, 1) !== null) return false
  if (isScrolled(state)) {
    const isComplete = state.after.every(({ view }) => view.loaded)
    return isComplete && lastPosition(state) - position(state) <= 1
  }
  const pages = pageCount(state)
  return pages > 2 && currentPage(state) >= pages - 2
}

/** Turns one page, or scrolls by a screen or the given distance; at the chapter's edge into the next. */
export async function turnPage(
  state: PaginatorState,
  direction: Direction,
  distance?: number,
): Promise<void> {
  const { scroll } = state
  if (scroll.turning || (direction > 0 ? isAtEnd(state) : isAtStart(state))) return
  scroll.turning = true
  // A user who turns the page no longer waits for the saved position.
  state.restoring = false
  try {
    const isAtEdge = isScrolled(state)
      ? await turnScreen(state, direction, distance)
      : await turnWithinChapter(state, direction)
    if (isAtEdge) await enterAdjacent(state, direction)
    if (isAtEdge || !state.host.hasAttribute('animated')) await wait(100)
  } finally {
    scroll.turning = false
    align(state)
  }
}

/** Goes on to the facing end of the next chapter in the reading order, or stays where the text is. */
export async function enterAdjacent(state: PaginatorState, direction: Direction): Promise<void> {
  // A swipe or the wheel must not cancel the load of the book's first chapter.
  if (!state.view && state.arriving) return
  const hasEntered = await navigateOnward(state, direction)
  if (!hasEntered && !isScrolled(state)) leaveBlankPage(state)
}

/**
 * Scrolled flow: where a finger leads that pulls at the end of a chapter beside which the next one
 * cannot stand, as with vertical text. Without a keyboard there is no other way on.
 */
export function pullDirection(
  state: PaginatorState,
  { axis, delta, startScroll }: TouchState,
  shortest = 0,
): Direction | null {
  const way = axis === 'scrollTop' ? delta.y : delta.x
  const direction = way < 0 === runsBackwards(state) ? -1 : 1
  if (!isScrolled(state)) return null
  const index = indexBeyond(state, direction)
  if (index === null || (side(state, direction)[0] && !state.foreign.has(index))) return null
  const hasScrolled = state.parts.container[axis] !== startScroll
  if (hasScrolled || roomTowards(state, direction) > WALL_TOL) return null
  return Math.abs(way) > shortest ? direction : null
}

function leaveBlankPage(state: PaginatorState): void {
  const page = clamp(currentPage(state), 1, pageCount(state) - 2)
  writePosition(state, page * pageLength(state))
}

/** True when the chapter ends here. A blank page is only shown once the next chapter lies over it. */
async function turnWithinChapter(state: PaginatorState, direction: Direction): Promise<boolean> {
  const page = currentPage(state) + direction
  const isBlank = page <= 0 || page >= pageCount(state) - 1
  if (isBlank && !side(state, direction)[0]) return true
  const arrived = await moveToPage(state, page, { reason: 'page', animated: true })
  return isBlank && arrived
}

async function turnScreen(
  state: PaginatorState,
  direction: Direction,
  distance?: number,
): Promise<boolean> {
  if (roomTowards(state, direction) <= WALL_TOL) {
    // The chapter that is being prepared there will make room.
    await side(state, direction).at(-1)?.ready
    if (roomTowards(state, direction) <= WALL_TOL) return true
    distance = undefined
  }
  const step = Math.min(roomTowards(state, direction), distance || screenStep(state))
  await moveTo(state, position(state) + direction * step, { animated: true })
  return false
}

/** A screen less two lines, since the edge may cut through one, which must come whole on the next. */
function screenStep(state: PaginatorState): number {
  const length = pageLength(state)
  const paragraph = state.view?.document?.querySelector('p') ?? state.view?.document?.body
  const overlap = paragraph ? 2 * lineHeightOf(paragraph) : 0
  return length - Math.min(overlap, length / 4)
}

function roomTowards(state: PaginatorState, direction: Direction): number {
  return direction > 0 ? lastPosition(state) - position(state) : position(state)
}
