import { ChapterView } from './chapter/chapterView'
import { chaptersInOrder } from './contents'
import { followCurrent } from './currentChapter'
import { isScrolled, lastPosition, pageLength, position, WALL_TOL } from './flow'
import {
  addOverlayer,
  adjacentIndex,
  type Direction,
  indexBeyond,
  mayHaveNeighbours,
  prepareNeighbour,
  removeNeighbour,
  side,
} from './neighbours'
import { holdStill, readingPoint, send, settle, visibleRange } from './place/settle'
import type { Neighbour, PaginatorState } from './state'
import { refreshStyles } from './styles'

/**
 * Scrolled flow is one strip of chapters, of which a few around the viewport are loaded. What comes,
 * grows or goes above the viewport must not move the text in it.
 */

/** Viewports that must be loaded ahead, and that a chapter must be away before it is dropped. */
const SCROLL_PREFETCH_SCREENS = 1
const SCROLL_TRIM_SCREENS = 2
/** With more chapters than this, any that is out of sight may go. */
const SCROLL_MAX_VIEWS = 6
/** The reading point must pass a chapter's edge by this much, so that resting on it changes nothing. */
const PROMOTE_HYST = 6
const RETRY_MS = 500

/** Adds or drops one chapter; each one that has loaded asks again. */
export function maintainWindow(state: PaginatorState): void {
  if (!mayHaveNeighbours(state)) return
  const prefetch = SCROLL_PREFETCH_SCREENS * pageLength(state)
  const start = position(state)
  const rest = lastPosition(state) - start
  const wantsNext = rest < prefetch || state.after.length === 0
  const wantsPrevious = start < prefetch || state.before.length === 0
  if (wantsNext && grow(state, 1)) return
  if (wantsPrevious && grow(state, -1)) return
  dropDistant(state)
}

function grow(state: PaginatorState, direction: Direction): boolean {
  const stack = side(state, direction)
  const edge = stack.at(-1) ?? { view: state.view!, index: state.index }
  // Until the last one has a height it seems to be missing, and every scroll event would add another.
  if (!edge.view.loaded) return false
  const index = adjacentIndex(state, direction, edge.index)
  if (index === null || state.foreign.has(index)) return false

  const view = new ChapterView(state.sections[index]!)
  // Without a height at first, it comes in without moving anything.
  view.element.style.height = '0'
  if (direction > 0) edge.view.element.after(view.element)
  else edge.view.element.before(view.element)
  if (direction < 0) keepTextStill(state, view)
  const neighbour: Neighbour = { view, index, ready: Promise.resolve() }
  stack.push(neighbour)
  neighbour.ready = prepareNeighbour(state, neighbour, () => retryLater(state))
  return true
}

/** A failure sends no event, and a reader who rests at the edge sends none either. */
function retryLater(state: PaginatorState): void {
  if (state.retryTimer) return
  state.retryTimer = window.setTimeout(() => {
    state.retryTimer = 0
    if (isScrolled(state)) maintainWindow(state)
  }, RETRY_MS)
}

function dropDistant(state: PaginatorState): void {
  const start = position(state)
  const length = pageLength(state)
  const isCrowded = state.before.length + 1 + state.after.length > SCROLL_MAX_VIEWS
  const limit = isCrowded ? -WALL_TOL : SCROLL_TRIM_SCREENS * length
  for (const stack of [state.before, state.after]) {
    for (const neighbour of stack.slice(1).reverse()) {
      const { offsetTop: top, offsetHeight: height } = neighbour.view.element
      const distance = stack === state.before ? start - (top + height) : top - (start + length)
      // Without a height it is still loading, and would only be fetched again.
      if (height > 0 && distance > limit) {
        removeNeighbour(state, neighbour)
        return
      }
    }
  }
}

/**
 * For a chapter above the current one: whatever size it takes on, the text below stays in place.
 * Its last lines may be on screen, but what is being read lies below them.
 */
function keepTextStill(state: PaginatorState, view: ChapterView): void {
  const { element } = view
  let height = element.offsetHeight
  view.onExpand = () => {
    if (element.offsetHeight === height) return
    height = element.offsetHeight
    holdStill(state)
  }
}

/** Makes the chapter under the reading point the current one; false when it is so already. */
export function enterNeighbour(state: PaginatorState): boolean {
  if (state.promotion || state.arriving) return false
  const target = activeIndex(state)
  if (target === null || target === state.index) return false
  const direction = target > state.index ? 1 : -1
  const neighbour = side(state, direction)[0]
  // One at a time: the report that follows comes back here for the next.
  if (!neighbour?.view.loaded) return false
  makeCurrent(state, neighbour)
  settle(state, 'scroll')
  return true
}

/** Only the record changes: every chapter keeps its place in the document. */
export function makeCurrent(state: PaginatorState, neighbour: Neighbour): void {
  const { view, index } = neighbour
  const old = { view: state.view!, index: state.index, ready: Promise.resolve() }
  const direction = state.after.includes(neighbour) ? 1 : -1
  if (state.pin !== null) state.pin += old.view.element.offsetTop - view.element.offsetTop
  side(state, direction).shift()
  side(state, direction > 0 ? -1 : 1).unshift(old)
  if (direction > 0) keepTextStill(state, old.view)
  else old.view.onExpand = () => undefined

  view.takeKeyboard(old.view)
  state.view = view
  state.index = index
  state.reading.spot = null
  state.reading.anchor = visibleRange(state)
  followCurrent(state)
  refreshStyles(state)
  if (!view.overlayer) addOverlayer(state, view, index)
  send(state, 'load', { doc: view.document!, index })
}

/** The chapter at the reading point, with some reluctance to leave the current one. */
function activeIndex(state: PaginatorState): number | null {
  const point = activePoint(state)
  const plain = indexAt(state, point)
  if (plain === null || plain === state.index) return plain
  return indexAt(state, plain > state.index ? point - PROMOTE_HYST : point + PROMOTE_HYST)
}

/**
 * The reading point, which on the last screen of the book goes on to its foot. Otherwise a short last
 * chapter, which cannot be scrolled up to the point, would never count as reached.
 */
function activePoint(state: PaginatorState): number {
  const point = readingPoint(state)
  const isComplete = indexBeyond(state, 1) === null && state.after.every(({ view }) => view.loaded)
  if (!isComplete) return point
  const rest = lastPosition(state) - position(state)
  return Math.max(point, position(state) + pageLength(state) - rest)
}

/** The last chapter that begins above a place of the container. */
export function indexAt(state: PaginatorState, point: number): number | null {
  let found: number | null = null
  for (const { view, index } of chaptersInOrder(state)) {
    if (view.element.offsetTop > point + WALL_TOL) break
    found = index
  }
  return found
}
