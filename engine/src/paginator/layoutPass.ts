import { applyBackground } from './background'
import type { ChapterLayout } from './chapter/chapterLayout'
import type { Writing } from './chapter/direction'
import { isScrolled, runsBackwards } from './flow'
import type { PaginatorState } from './state'

/** Between two columns, in pixels; without any space their lines would read as one. */
const NARROWEST_GAP = 32

/** Works out the layout for a chapter that runs in the given direction, and changes nothing. */
export function measureLayout(state: PaginatorState, writing: Writing): ChapterLayout {
  const { width, height } = state.parts.container.getBoundingClientRect()
  const lineExtent = writing.vertical ? height : width
  const style = getComputedStyle(state.parts.top)
  const value = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0

  const widestColumn = value('--_column-threshold') || value('--_max-inline-size')
  const share = value('--_gap') / 100
  const gap = (share / (1 - share)) * lineExtent
  const topMargin = value('--_top-margin')
  const bottomMargin = value('--_bottom-margin')
  const spacing = { margin: topMargin, gap, topMargin, bottomMargin }
  if (isScrolled(state)) return { flow: 'scrolled', ...spacing, columnWidth: widestColumn }

  // An upright page is read as one, however wide it is.
  const fitting = width < height ? 1 : Math.min(2, Math.ceil(lineExtent / widestColumn))
  const columns = Math.trunc(value('--_max-column-count')) || fitting
  const leastGap = columns > 1 ? Math.max(gap, NARROWEST_GAP) : gap
  const columnWidth = Math.min(widestColumn, lineExtent / columns - leastGap)
  // What the longest line leaves free goes to both sides of it, so that a page stays as long as the window.
  const wideGap = lineExtent / columns - columnWidth
  return { flow: 'paginated', ...spacing, gap: wideGap, width, height, columnWidth }
}

/** Sets the container up for the chapter that is about to be shown in it. */
export function adoptLayout(state: PaginatorState, layout: ChapterLayout, writing: Writing): void {
  const { host, parts } = state
  const scrolled = layout.flow === 'scrolled'
  state.writing = writing
  state.margin = layout.margin
  parts.top.classList.toggle('vertical', writing.vertical)
  parts.container.classList.toggle('column-flow', scrolled && !writing.vertical)
  setOverflow(state)
  const dir = runsBackwards(state) ? 'rtl' : 'ltr'
  if (host.getAttribute('dir') !== dir) host.setAttribute('dir', dir)
  applyBackground(state)
}

/** Without swiping, only the page turns of the app may move the track. */
export function setOverflow(state: PaginatorState): void {
  const { style } = state.parts.container
  if (isScrolled(state)) {
    style.overflow = 'auto'
    return
  }
  const { vertical } = state.writing
  const swiping = !state.host.hasAttribute('no-swipe')
  style.overflowX = !vertical && swiping ? 'auto' : 'hidden'
  style.overflowY = vertical ? 'auto' : 'hidden'
}

/**
 * Leaves the browser nothing but the direction in which it scrolls the text. Strokes across it turn
 * pages, and where they do not, the browser would take them for a way back out of the book.
 */
export function setTouchAction(state: PaginatorState, doc: Document): void {
  const isAcross = isScrolled(state) && state.writing.vertical
  const zoom = state.host.hasAttribute('card-gesture-active') ? '' : ' pinch-zoom'
  doc.documentElement.style.touchAction = `${isAcross ? 'pan-x' : 'pan-y'}${zoom}`
}
