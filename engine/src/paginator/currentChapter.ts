import { getDirection, sameDirection } from './chapter/direction'
import { chaptersInOrder } from './contents'
import { isHidden, isScrolled } from './flow'
import { adoptLayout, measureLayout, setTouchAction } from './layoutPass'
import { removeNeighbours } from './neighbours'
import { placeOrStart } from './place/anchorBox'
import { stopMoves } from './place/moves'
import { holdReadText, returnToAnchor, scrollToAnchor } from './place/scrollToAnchor'
import { placeNextPreview } from './previews'
import type { PaginatorState } from './state'

/** Keeps the reader's place whenever the text of the current chapter takes on another size. */
export function followCurrent(state: PaginatorState): void {
  if (!state.view) return
  state.view.onExpand = () => {
    // The anchor can lie in the chapter above, which must have its new size by then.
    if (isScrolled(state)) for (const { view } of state.before) view.expand()
    returnToAnchor(state)
    placeNextPreview(state)
  }
}

/** Sets the container up for the current chapter and lays it out. */
export function layOutCurrent(state: PaginatorState): void {
  const doc = state.view?.document
  if (!doc) return
  const writing = getDirection(doc)
  const layout = measureLayout(state, writing)
  adoptLayout(state, layout, writing)
  state.view?.render(layout)
}

/** Styles and languages can change the direction of a chapter that is already shown. */
export function hasTurned({ view, writing }: PaginatorState): boolean {
  return !!view?.document && !sameDirection(getDirection(view.document), writing)
}

/** A new layout around the place that is being read. */
export function relayout(state: PaginatorState, { flowChanged = false } = {}): void {
  if (!state.view || isHidden(state)) return
  stopMoves(state)
  holdReadText(state)
  state.failures.clear()
  // Previews are placed by the old size, and a new flow arranges neighbours in another way.
  if (!isScrolled(state) || flowChanged) removeNeighbours(state)
  // Its new size can make a neighbour the current chapter.
  const first = state.view
  layOutCurrent(state)
  // The other chapters of the scrolled strip stay on screen and are laid out where they stand.
  const layout = measureLayout(state, state.writing)
  for (const { view } of chaptersInOrder(state)) {
    if (view !== first) view.render(layout)
    if (view.document) setTouchAction(state, view.document)
  }
  // A chapter that came while the page was hidden has had no place yet.
  const { anchor, reported } = state.reading
  scrollToAnchor(state, reported ? anchor : placeOrStart(state, anchor))
  state.afterMove.prepareNeighbours()
}
