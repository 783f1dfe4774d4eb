import { prevCharRectTop } from '../../point-anchor'
import type { Anchor } from '../../shared/book'
import { clamp } from '../../shared/clamp'
import { isBlank } from '../../shared/text/blankText'
import {
  alongText,
  chapterLength,
  chapterStart,
  isHidden,
  isScrolled,
  pageCount,
  pageLength,
} from '../flow'
import type { PaginatorState } from '../state'
import { releaseCards } from '../turning/cards'
import { anchorBox, isRange } from './anchorBox'
import { moveTo, moveToPage } from './moves'
import { isDragging } from './settle'

/** Brings a place of the current chapter into view and keeps it as the anchor. */
export async function scrollToAnchor(
  state: PaginatorState,
  anchor: Anchor | null | undefined,
  select = false,
): Promise<void> {
  const { reading } = state
  if (anchor === null || anchor === undefined || !state.view) return
  if (typeof anchor === 'number') {
    reading.anchor = anchor
    // Set again on arrival, which a hidden page puts off.
    reading.reported = null
    return moveToFraction(state, anchor)
  }
  if (isHidden(state)) {
    // The layout that comes when the page is shown goes there.
    if (anchor !== reading.anchor) reading.spot = null
    reading.anchor = anchor
    return
  }
  const box = anchorBox(state, anchor)
  if (!box) return
  const { spot } = reading
  const isKept = anchor === reading.anchor && spot?.viewport === pageLength(state)
  reading.anchor = anchor
  // Follows its line exactly: when that has not moved, neither does the text on screen.
  const place =
    isKept && spot.line !== null && isScrolled(state)
      ? chapterStart(state) + spot.offset + alongText(state, box).left - spot.line
      : landingPlace(state, box, anchor)
  const moved = moveTo(state, place, { reason: 'anchor' })
  if (select && isRange(anchor)) selectRange(anchor)
  await moved
}

/**
 * Call it before pages get another shape. A chapter that was entered from its end stays there while its
 * pictures and fonts come in, but on shorter pages the text that is being read lies before the last one.
 */
export function holdReadText({ reading, view }: PaginatorState): void {
  const { anchor, reported } = reading
  if (typeof anchor !== 'number' || anchor === 0 || !reported) return
  const isOfChapter = reported.startContainer.ownerDocument === view?.document
  if (isOfChapter && !isBlank(reported.toString())) reading.anchor = reported
}

/** After a new layout, back to what was being read; the end of a running movement decides anew. */
export function returnToAnchor(state: PaginatorState): void {
  const { scroll, touch, cards, reading } = state
  if (scroll.animating || isDragging(state) || cards.layer?.active) {
    if (isScrolled(state) || pageOf(state, reading.anchor) === reading.page) return
    // The page that it leads to holds other text now.
    touch.sequence = null
    releaseCards(state)
  }
  scrollToAnchor(state, reading.anchor)
}

async function moveToFraction(state: PaginatorState, fraction: number): Promise<void> {
  if (isScrolled(state)) {
    await moveTo(state, chapterStart(state) + fraction * chapterLength(state), { reason: 'anchor' })
    return
  }
  if (pageCount(state) === 0) return
  await moveToPage(state, pageAtFraction(state, fraction), { reason: 'anchor' })
}

function pageAtFraction(state: PaginatorState, fraction: number): number {
  return Math.round(fraction * (pageCount(state) - 3)) + 1
}

function pageOf(state: PaginatorState, anchor: Anchor): number | undefined {
  if (typeof anchor === 'number') return pageAtFraction(state, anchor)
  const box = anchorBox(state, anchor)
  return box && Math.round(landingPlace(state, box, anchor) / pageLength(state))
}

function landingPlace(state: PaginatorState, box: DOMRect, anchor: Range | Element): number {
  const length = pageLength(state)
  const { left: line, right: end } = alongText(state, box)
  // Letters can hang out of the column to the left, and long lines to the right.
  const middle = line + Math.min(end - line, length) / 2
  if (!isScrolled(state)) {
    // Headings that a book keeps out of sight stand far beside the pages.
    const lastPage = Math.max(1, pageCount(state) - 2)
    return clamp(Math.floor(middle / length) + 1, 1, lastPage) * length
  }
  // The line, and the one before the point, come to stand just below the reading point.
  const { vertical } = state.writing
  const before = isRange(anchor) && !vertical ? prevCharRectTop(state.view?.document, anchor) : null
  const clearance =
    before === null
      ? Math.min((vertical ? box.width : box.height) || 8, 32)
      : clamp(box.top - before + 8, 8, 160)
  return chapterStart(state) + Math.max(0, line - length / 4 - clearance)
}

function selectRange(range: Range): void {
  const selection = range.startContainer.ownerDocument?.defaultView?.getSelection()
  selection?.removeAllRanges()
  selection?.addRange(range)
}
