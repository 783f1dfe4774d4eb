import { getVisibleRange } from '../../column-extract'
import { clamp } from '../../shared/clamp'
import type { RelocateReason, RendererEvents, RendererLocation } from '../../shared/renderer'
import { SCROLLED_BOTTOM_PADDING } from '../chapter/chapterLayout'
import {
  alongText,
  chapterLength,
  chapterStart,
  currentPage,
  isScrolled,
  lastPosition,
  pageCount,
  pageLength,
  position,
  textStart,
  WALL_TOL,
  writePosition,
} from '../flow'
import type { PaginatorState } from '../state'
import { anchorLine, isRange } from './anchorBox'

export function send<Name extends keyof RendererEvents>(
  state: PaginatorState,
  name: Name,
  detail: RendererEvents[Name],
  options?: EventInit,
): void {
  state.host.dispatchEvent(new CustomEvent(name, { ...options, detail }))
}

/** Keeps and reports the place after every move, and prepares what may come next. */
export function settle(state: PaginatorState, reason?: RelocateReason): void {
  if (!state.view || !(pageLength(state) > 0)) return
  if (isScrolled(state)) {
    if (state.restoring) holdStill(state)
    const isAskedFor = (reason === 'anchor' || isStill(state)) && showsChapter(state)
    if (!isAskedFor && state.afterMove.enterNeighbour(reason)) return
  } else if (reason === 'scroll' && isDragging(state)) {
    // Finding the visible text measures the whole chapter, too slow under a moving finger.
    state.touch.reportOwed = true
    return
  }
  state.touch.reportOwed = false
  if (showsText(state)) {
    // A place that was asked for stays the anchor, so that new layouts do not carry the text away.
    const isKept = reason === 'anchor' || isStill(state)
    const visible = visibleRange(state)
    const place = isKept ? fromAnchor(state, visible) : visible
    if (!isKept) state.reading.anchor = visible
    keepSpot(state)
    if (!state.restoring || isRestored(state)) {
      const range = isScrolled(state) ? place : visible
      state.reading.reported = range
      send(state, 'relocate', { ...locate(state, range, reason), place })
    }
  }
  state.afterMove.prepareNeighbours()
}

/** The reader has not moved: a finger has tapped the page, or the window has changed around the text. */
function isStill(state: PaginatorState): boolean {
  const { page, spot } = state.reading
  if (!isScrolled(state)) return currentPage(state) === page
  if (!spot || spot.viewport !== pageLength(state)) return false
  return Math.abs(position(state) - chapterStart(state) - spot.offset) < 1
}

/** Scrolled flow: the current chapter has text on screen, not only the blank space at its end. */
function showsChapter(state: PaginatorState): boolean {
  const fromTop = chapterStart(state) - position(state)
  const isOnScreen =
    fromTop < pageLength(state) - WALL_TOL && fromTop + chapterLength(state) > WALL_TOL
  return isOnScreen && !isNothing(state, exposedRange(state)?.range)
}

/**
 * The screen shows some text above the place that was asked for. With that text, the place would move
 * up by as much each time it is used to come back, as with every other shape of the page.
 */
function fromAnchor(state: PaginatorState, visible: Range): Range {
  const { anchor } = state.reading
  if (typeof anchor === 'number') return visible
  const [node, offset] = isRange(anchor) ? [anchor.startContainer, anchor.startOffset] : [anchor, 0]
  if (node.ownerDocument !== state.view?.document) return visible
  if (!visible.isPointInRange(node, offset)) return visible
  const range = visible.cloneRange()
  range.setStart(node, offset)
  return range
}

/** Scrolled flow: puts the text back where it belongs after something around it has changed. */
export function holdStill(state: PaginatorState): void {
  if (!isScrolled(state) || state.pin === null) return
  const target = clamp(state.pin + chapterStart(state), 0, lastPosition(state))
  if (position(state) !== target) writePosition(state, target)
}

/** The track follows a finger or has been left off its page by one. */
export function isDragging(state: PaginatorState): boolean {
  return !isScrolled(state) && (state.touch.sequence !== null || state.touch.moved)
}

/** A quarter of the viewport below its top: what stands there is being read. */
export function readingPoint(state: PaginatorState): number {
  return position(state) + state.margin + pageLength(state) / 4
}

export function visibleRange(state: PaginatorState): Range {
  const start = position(state)
  const end = start + pageLength(state)
  if (!isScrolled(state)) return rangeBetween(state, start, end)
  const range = rangeBetween(state, readingPoint(state), end - state.margin)
  // In the blank space at a chapter's end the last lines stand above the reading point.
  return isNothing(state, range)
    ? rangeBetween(state, start + state.margin, end - state.margin)
    : range
}

/** Where nothing is visible, the range stands at the start of the chapter. */
function isNothing(state: PaginatorState, range: Range | undefined): boolean {
  return range?.collapsed === true && range.startContainer === state.view?.document?.body
}

/** Everything of the current chapter on screen, above the reading point too. */
export function exposedRange(state: PaginatorState): { range: Range; index: number } | null {
  if (!state.view?.document?.body) return null
  const start = position(state)
  const margin = isScrolled(state) ? state.margin : 0
  const end = start + pageLength(state) - margin
  return { range: rangeBetween(state, start + margin, end), index: state.index }
}

/** The top of the viewport still has to reach the saved position. */
export function isRestored(state: PaginatorState): boolean {
  return Math.abs(position(state) - (state.pin ?? 0) - chapterStart(state)) <= WALL_TOL
}

/** Both positions count from the start of the container. */
function rangeBetween(state: PaginatorState, from: number, to: number): Range {
  const doc = state.view!.document!
  const origin = textStart(state)
  const range =
    doc.body && getVisibleRange(doc, from - origin, to - origin, (box) => alongText(state, box))
  if (range) return range
  const all = doc.createRange()
  all.selectNodeContents(doc.documentElement)
  return all
}

/**
 * False on the blank page at either end of the chapter, from where the user goes on to the next
 * one.
 */
export function showsText(state: PaginatorState): boolean {
  if (isScrolled(state)) return true
  const pages = pageCount(state)
  const page = currentPage(state)
  return pages <= 2 || (page >= 1 && page <= pages - 2)
}

function keepSpot(state: PaginatorState): void {
  const { reading } = state
  reading.spot = null
  if (!isScrolled(state)) {
    reading.page = currentPage(state)
    state.pin = null
    return
  }
  const offset = position(state) - chapterStart(state)
  // Less than a pixel is the browser's rounding, which must not add up.
  const moved = state.pin === null || Math.abs(offset - state.pin) >= 1
  if (moved && !state.restoring) state.pin = offset
  const line = anchorLine(state, reading.anchor) ?? null
  reading.spot = { line, offset: state.pin ?? offset, viewport: pageLength(state) }
}

function locate(
  state: PaginatorState,
  range: Range,
  reason: RelocateReason | undefined,
): RendererLocation {
  const location: RendererLocation = { reason, range, index: state.index }
  if (isScrolled(state)) {
    const scrollTop = position(state) - chapterStart(state)
    const fraction = clamp(scrollTop / (chapterLength(state) || 1), 0, 1)
    return { ...location, fraction, chapterFraction: fraction, scrollTop, end: endOfScreen(state) }
  }
  const pages = pageCount(state)
  if (pages === 0) return location
  const textPages = pages - 2
  if (textPages <= 0) return { ...location, fraction: 0, size: 0 }
  return { ...location, fraction: (currentPage(state) - 1) / textPages, size: 1 / textPages }
}

/** Scrolled flow: where the lower edge of the viewport stands. The blank below the last line is not read. */
function endOfScreen(state: PaginatorState): { index: number; fraction: number } {
  const end = position(state) + pageLength(state)
  const below = state.after.findLast(({ view }) => view.loaded && view.element.offsetTop < end)
  const start = below ? below.view.element.offsetTop : chapterStart(state)
  const length = below ? below.view.element.offsetHeight : chapterLength(state)
  const textLength = Math.max(1, length - SCROLLED_BOTTOM_PADDING)
  return { index: below?.index ?? state.index, fraction: clamp((end - start) / textLength, 0, 1) }
}
