/*
 * Connects the card gesture layer to the paginator's state. The layer is made lazily and kept in
 * the state, and it works through a provider whose callbacks look up the current chapter and
 * layout at each call, so one layer can serve successive chapters. Page turns go through the
 * paginator's own position and report functions, while pulls and jumps across a chapter's edge are
 * handed to the chapter jump code. Toggling the mode releases or warms up the cards, depending on
 * the host's attribute.
 */
import { CardGestureLayer, type CardGestureProvider } from '../../card-gesture-layer'
import { pageColor } from '../background'
import { clearPull, jumpChapter, showPull } from '../chapterJump'
import { chaptersInOrder } from '../contents'
import { currentPage, pageCount, pageLength, writePosition } from '../flow'
import { setTouchAction } from '../layoutPass'
import { adjacentIndex, type Direction } from '../neighbours'
import { settle } from '../place/settle'
import type { PaginatorState } from '../state'
import { releaseCards, showsCards } from './cards'

/** The reader has just chosen the mode or the chapter and may not have let go of the screen yet. */
const WARM_UP_DELAY = 700
const WARM_UP_IDLE_MS = 1500

type CardDirection = 'next' | 'prev'

const directions: Record<CardDirection, Direction> = { next: 1, prev: -1 }

/** What turns the pages in card mode, made at the first use. */
export function cardLayer(state: PaginatorState): CardGestureLayer | null {
  const { cards } = state
  if (!showsCards(state, state.writing)) return null
  if (cards.layer) return cards.layer
  // The cache moves to the new layer and leaves the state, so that it has one holder and
  // discardCards does not remove cards already handed over.
  const cache = cards.cache
  cards.cache = null
  cards.layer = new CardGestureLayer(provider(state), cache)
  return cards.layer
}

export function toggleCardMode(state: PaginatorState): void {
  if (!state.host.hasAttribute('card-gesture-active')) releaseCards(state)
  warmUpCards(state)
  for (const { view } of chaptersInOrder(state)) {
    if (view.document) setTouchAction(state, view.document)
  }
}

/** The first turn in a chapter should not have to make its card. */
export function warmUpCards(state: PaginatorState): void {
  clearTimeout(state.cards.warmUpTimer)
  if (!state.host.hasAttribute('card-gesture-active')) return
  const warmUp = () => {
    // Checked when it runs, not when it is scheduled: the flow or writing direction may have
    // changed during the delay.
    if (showsCards(state, state.writing)) cardLayer(state)?.prewarm()
  }
  state.cards.warmUpTimer = window.setTimeout(() => {
    if ('requestIdleCallback' in window) requestIdleCallback(warmUp, { timeout: WARM_UP_IDLE_MS })
    else warmUp()
  }, WARM_UP_DELAY)
}

function provider(state: PaginatorState): CardGestureProvider {
  const { container } = state.parts
  return {
    getDoc: () => state.view?.document,
    getGeometry: () => geometry(state),
    // Columns count from 0 without the blank first page, so page 1 is column 0; the blank page
    // itself also gives 0 instead of -1.
    getCurrentColumn: () => Math.max(0, currentPage(state) - 1),
    // Leaves out the blank page at either end: 12 pages hold 10 columns.
    getColumnCount: () => pageCount(state) - 2,
    // The chapter's frame begins behind the blank first page of the track.
    getScreenX: () => container.scrollLeft - pageLength(state),
    // The reverse of getCurrentColumn: with pages 400 long, column 3 is page 4 and lies at 1600.
    instantJump: (column) => writePosition(state, (column + 1) * pageLength(state)),
    reportRelocate: () => settle(state, 'page'),
    getOverlayer: () => state.view?.overlayer,
    clipOverlayer: (x) => {
      const style = state.view?.overlayer?.element.style
      if (!style) return
      // Hides the marks left of x; null lifts the clip and any inline visibility.
      style.clipPath = x === null ? '' : `inset(0 0 0 ${x}px)`
      if (x === null) style.visibility = ''
    },
    hasAdjacent: (direction) => adjacentIndex(state, directions[direction]) !== null,
    setBoundaryPull: (direction, displacement, progress) =>
      showPull(state, directions[direction], displacement, progress),
    clearBoundaryPull: (animate) => clearPull(state, animate),
    jumpChapter: (direction) => jumpChapter(state, directions[direction]),
  }
}

function geometry(state: PaginatorState) {
  const { width, height } = state.parts.container.getBoundingClientRect()
  const root = state.view?.document?.documentElement
  const style = root && getComputedStyle(root)
  // A missing value or a keyword such as "normal" does not parse and counts as 0, so without a
  // document the column takes the full width.
  const pixels = (length = '') => Number.parseFloat(length) || 0
  const gap = pixels(style?.columnGap)
  return {
    pageWidth: width,
    pageHeight: height,
    columnWidth: width - gap,
    gap,
    margins: { top: pixels(style?.paddingTop), bottom: pixels(style?.paddingBottom), side: 0 },
    bg: pageColor(state),
  }
}
