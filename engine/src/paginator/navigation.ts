import type { Anchor, AnchorFinder, NavigationTarget } from '../shared/book'
import { isBlank } from '../shared/text/blankText'
import { wait } from './animation'
import { ChapterView } from './chapter/chapterView'
import { followCurrent, hasTurned, layOutCurrent } from './currentChapter'
import { isScrolled, pageLength, sideAlong } from './flow'
import { isEmptyChapter } from './lastPaintedPage'
import { measureLayout } from './layoutPass'
import {
  addOverlayer,
  adjacentIndex,
  countFailure,
  type Direction,
  indexBeyond,
  LAST_TRY,
  removeNeighbours,
} from './neighbours'
import { isRange, placeOrStart } from './place/anchorBox'
import { stopMoves } from './place/moves'
import { scrollToAnchor } from './place/scrollToAnchor'
import { send } from './place/settle'
import { keepAsPreview } from './previews'
import { makeCurrent } from './scrollWindow'
import type { Neighbour, PaginatorState } from './state'
import { prepareStyles, refreshStyles } from './styles'
import { discardCards } from './turning/cards'

/** How long a navigation waits for a neighbour that is becoming current. */
const PROMOTION_WAIT_MS = 1200
/** How long fonts and colours may keep a loaded chapter from being shown. */
const PREPARE_WAIT_MS = 4000

type Place = Anchor | AnchorFinder | null | undefined

/**
 * Goes to a place of the book: within the chapter, into a prepared neighbour, or by loading a chapter
 * out of sight and exchanging it with the old one. The newest navigation wins. Fails, with everything
 * left as it was, when the chapter cannot be shown.
 */
export async function navigate(
  state: PaginatorState,
  { index, anchor, select = false }: Partial<NavigationTarget>,
): Promise<void> {
  try {
    if (index === undefined || !state.sections[index]) {
      console.warn(`#goTo: invalid index ${index}, skipping`)
      return
    }
    if (state.promotion) await Promise.race([state.promotion, wait(PROMOTION_WAIT_MS)])
    state.promotion = null
    state.arriving?.destroy()
    state.arriving = null
    state.restoring = false
    if (index === state.index) {
      const doc = state.view?.document
      const place = doc ? (resolve(doc, anchor) ?? 0) : null
      const isHere = place !== null && !select && isReported(state, place)
      await scrollToAnchor(state, isHere ? state.reading.anchor : place, select)
      return
    }
    const neighbour = select ? undefined : preparedNeighbour(state, index)
    await (neighbour ? promote(state, neighbour, anchor) : farJump(state, index, anchor, select))
  } finally {
    send(state, 'navigated', null)
  }
}

/**
 * Goes to the facing end of the next chapter that can be shown; false when there is none. A chapter
 * that fails is tried until the reading order passes over it, so that one turn gets past it.
 */
export async function navigateOnward(
  state: PaginatorState,
  direction: Direction,
): Promise<boolean> {
  let index = indexBeyond(state, direction)
  let tries = 0
  while (index !== null && tries < LAST_TRY) {
    try {
      await navigate(state, { index, anchor: direction > 0 ? 0 : 1 })
      return true
    } catch (error) {
      console.warn('[Paginator] the turn could not enter the next chapter:', error)
      const next = indexBeyond(state, direction)
      tries = next === index ? tries + 1 : 0
      index = next
    }
  }
  return false
}

function preparedNeighbour(state: PaginatorState, index: number): Neighbour | undefined {
  return [state.after[0], state.before[0]].find((neighbour) => neighbour?.index === index)
}

/** Enters the chapter beside the current one, or loads it anew when its preparation has failed. */
async function promote(state: PaginatorState, neighbour: Neighbour, place: Place): Promise<void> {
  const { view, index, ready } = neighbour
  // A promise of its own, since a newer navigation may come to wait for the same neighbour.
  const promotion = ready.then()
  state.promotion = promotion
  await promotion
  if (state.promotion !== promotion) return
  state.promotion = null
  const isUsable = view.loaded && view.element.isConnected && !endsStrip(state, neighbour)
  if (!isUsable) return farJump(state, index, place)
  if (isScrolled(state)) makeCurrent(state, neighbour)
  else showInstead(state, view, index, keepAsPreview)
  await arriveAt(state, place)
}

/** Scrolled flow: too little is loaded below the chapter's start for it to come to the top. */
function endsStrip(state: PaginatorState, { view, index }: Neighbour): boolean {
  if (!isScrolled(state) || state.after.at(-1)?.view !== view) return false
  const length = view.element.getBoundingClientRect()[sideAlong(state)]
  return length < pageLength(state) && adjacentIndex(state, 1, index) !== null
}

async function farJump(
  state: PaginatorState,
  index: number,
  place: Place,
  select = false,
): Promise<void> {
  const view = new ChapterView(state.sections[index]!)
  state.arriving = view
  // Beyond the start of the container nothing can be scrolled to, in either writing direction.
  // It is placed by its end, since a long chapter would reach back from any distance.
  Object.assign(view.element.style, { position: 'absolute', top: '0', insetInlineEnd: '200%' })
  state.parts.container.append(view.element)
  try {
    const doc = await view.load((doc) => prepareStyles(state, doc))
    // A note is shown although its chapter hides it.
    if (isEmptyChapter(doc) && !state.host.hasAttribute('single-chapter')) state.empty.add(index)
    else {
      state.empty.delete(index)
      // Nobody sees the text yet, and a long one takes seconds to lay out: once, when it is complete.
      if (view.hasOwnFonts) view.render(measureLayout(state, view.writing))
      else view.element.style.contentVisibility = 'hidden'
      await view.whileKept(Promise.race([listenersReady(state, doc), wait(PREPARE_WAIT_MS)]))
    }
  } catch (error) {
    // A newer navigation has taken over, so this one ends without an error.
    if (state.arriving !== view) return
    state.arriving = null
    view.destroy()
    countFailure(state, index)
    console.warn(`Failed to load section ${index}`)
    state.afterMove.prepareNeighbours()
    throw error
  }
  state.arriving = null
  if (state.empty.has(index)) {
    view.destroy()
    return passOver(state, index, place)
  }
  showInstead(state, view, index)
  await arriveAt(state, place, select)
}

/** From an empty chapter on in the direction of the move; at an end of the book, back to its text. */
function passOver(state: PaginatorState, emptyIndex: number, place: Place): Promise<void> {
  for (const direction of place === 1 ? ([-1, 1] as const) : ([1, -1] as const)) {
    const index = adjacentIndex(state, direction, emptyIndex)
    if (index !== null) return navigate(state, { index, anchor: direction > 0 ? 0 : 1 })
  }
  throw new Error('The book is empty')
}

function listenersReady(state: PaginatorState, doc: Document): Promise<void> {
  return new Promise((resolve) => send(state, 'prepare-view', { doc, resolve }))
}

/** Exchanges the current chapter for one that has loaded, before another frame is painted. */
function showInstead(
  state: PaginatorState,
  view: ChapterView,
  index: number,
  release = (_: PaginatorState, old: Neighbour) => old.view.destroy(),
): void {
  const old = state.view && { view: state.view, index: state.index, ready: Promise.resolve() }
  stopMoves(state)
  discardCards(state)
  state.pin = null
  // The event that reports the lifted finger goes with the old chapter.
  state.touch.sequence = null
  state.touch.moved = false
  for (const stack of [state.before, state.after]) {
    const place = stack.findIndex((neighbour) => neighbour.view === view)
    if (place >= 0) stack.splice(place, 1)
  }
  removeNeighbours(state)
  view.preview = 0
  Object.assign(view.element.style, {
    position: 'relative',
    top: '',
    left: '',
    insetInlineEnd: '',
    backgroundColor: '',
    contentVisibility: '',
  })
  state.view = view
  state.index = index
  state.reading.anchor = 0
  state.reading.spot = null
  state.reading.reported = null
  state.failures.clear()
  state.foreign.clear()
  view.takeKeyboard(old?.view)
  if (old) release(state, old)
  layOutCurrent(state)
  refreshStyles(state)
  addOverlayer(state, view, index)
  const doc = view.document!
  send(state, 'load', { doc, index })
  // A listener may have given the document the direction of the book's language.
  if (hasTurned(state)) layOutCurrent(state)
  followCurrent(state)
}

/** The place in a chapter that has just become current; its start when there is nothing to see. */
async function arriveAt(state: PaginatorState, place: Place, select = false): Promise<void> {
  let anchor: Anchor = 0
  try {
    anchor = placeOrStart(state, resolve(state.view!.document!, place) ?? 0)
  } finally {
    await scrollToAnchor(state, anchor, select)
  }
}

/**
 * After a change of flow the reader page comes back to the last reported place. That is the start of
 * the page, and taken as the new anchor it would carry the text away with every such change.
 */
function isReported({ reading: { reported } }: PaginatorState, place: Anchor): boolean {
  if (!reported || typeof place === 'number' || !isRange(place)) return false
  if (reported.startContainer.ownerDocument !== place.startContainer.ownerDocument) return false
  const between = reported.cloneRange()
  const isAfter = reported.compareBoundaryPoints(Range.START_TO_START, place) < 0
  if (isAfter) between.setEnd(place.startContainer, place.startOffset)
  else {
    between.setStart(place.startContainer, place.startOffset)
    between.setEnd(reported.startContainer, reported.startOffset)
  }
  return isBlank(between.toString())
}

function resolve(doc: Document, place: Place): Anchor | null | undefined {
  return typeof place === 'function' ? place(doc) : place
}
