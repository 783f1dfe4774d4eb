import type { PaginatorState } from './state'

/**
 * Measures along the direction in which the text continues. Wherever a chapter runs, distances grow
 * from its start; only `position` and `writePosition` know that some containers scroll backwards.
 */
export type ScrollAxis = 'scrollLeft' | 'scrollTop'

/** Places closer than this count as the same: positions are rounded to device pixels. */
export const WALL_TOL = 2

export function isScrolled(state: PaginatorState): boolean {
  return state.host.getAttribute('flow') === 'scrolled'
}

/** Pages follow each other along the lines, scrolled text across them. */
export function scrollAxis(state: PaginatorState): ScrollAxis {
  return isScrolled(state) === state.writing.vertical ? 'scrollLeft' : 'scrollTop'
}

export function sideAlong(state: PaginatorState): 'width' | 'height' {
  return scrollAxis(state) === 'scrollLeft' ? 'width' : 'height'
}

/** The length of a page, or of the viewport in scrolled flow. */
export function pageLength(state: PaginatorState): number {
  return state.parts.container.getBoundingClientRect()[sideAlong(state)]
}

/** A hidden page has no size, and nothing in it can be measured. */
export function isHidden(state: PaginatorState): boolean {
  const { width, height } = state.parts.container.getBoundingClientRect()
  return !width || !height
}

/** The length of the current chapter with everything around its text. */
export function chapterLength(state: PaginatorState): number {
  return state.view?.element.getBoundingClientRect()[sideAlong(state)] ?? 0
}

/** The text goes on to the left, where a container counts its places below zero. */
export function runsBackwards(state: PaginatorState): boolean {
  const { vertical, rtl, mode } = state.writing
  return isScrolled(state) ? mode === 'vertical-rl' : rtl && !vertical
}

/** Distance of the viewport's start from the container's. */
export function position(state: PaginatorState): number {
  const offset = state.parts.container[scrollAxis(state)]
  return runsBackwards(state) ? 0 - offset : offset
}

/** Writes a position whose scroll event will not be taken for the reader's. */
export function writePosition(state: PaginatorState, distance: number): void {
  state.parts.container[scrollAxis(state)] = runsBackwards(state) ? -distance : distance
  state.scroll.expected = position(state)
  if (isScrolled(state) && !state.restoring) state.pin = distance - chapterStart(state)
}

/** The last position that the container can take. */
export function lastPosition(state: PaginatorState): number {
  const { scrollWidth, scrollHeight } = state.parts.container
  const extent = scrollAxis(state) === 'scrollLeft' ? scrollWidth : scrollHeight
  return Math.max(0, extent - pageLength(state))
}

/** Where the current chapter begins; in paginated flow it is alone in the container. */
export function chapterStart(state: PaginatorState): number {
  return isScrolled(state) ? (state.view?.element.offsetTop ?? 0) : 0
}

/** Where the text of the current chapter begins: behind a blank page, or behind the margin. */
export function textStart(state: PaginatorState): number {
  return isScrolled(state) ? chapterStart(state) + state.margin : pageLength(state)
}

/** Pages of the current chapter, the blank one at each end included. */
export function pageCount(state: PaginatorState): number {
  const length = pageLength(state)
  return length > 0 ? Math.round(chapterLength(state) / length) : 0
}

/** The page, or the screen within a scrolled chapter, in the middle of the viewport. */
export function currentPage(state: PaginatorState): number {
  const length = pageLength(state)
  if (!state.view || !(length > 0)) return 0
  return Math.floor((position(state) - chapterStart(state) + length / 2) / length)
}

/** Distances of a box in the current chapter's frame from the start of its text. */
export function alongText(
  state: PaginatorState,
  box: { left: number; right: number; top: number; bottom: number },
): { left: number; right: number } {
  if (scrollAxis(state) === 'scrollTop') return { left: box.top, right: box.bottom }
  if (!runsBackwards(state)) return { left: box.left, right: box.right }
  const frameLength = chapterLength(state) - 2 * (textStart(state) - chapterStart(state))
  return { left: frameLength - box.right, right: frameLength - box.left }
}
