import type { ChapterView } from './chapter/chapterView'
import { sameDirection } from './chapter/direction'
import { isScrolled } from './flow'
import { isEmptyChapter } from './lastPaintedPage'
import { measureLayout } from './layoutPass'
import { holdStill, send, settle } from './place/settle'
import type { Neighbour, PaginatorState } from './state'
import { prepareStyles } from './styles'

/** 1 towards the end of the book, -1 towards its start. */
export type Direction = 1 | -1

/** After so many failures a chapter is skipped until the user asks for it. */
export const LAST_TRY = 2

/** The next section in the reading order, passing over those that cannot be shown. */
export function adjacentIndex(
  state: PaginatorState,
  direction: Direction,
  from = state.index,
): number | null {
  // Nothing leads from a note into the chapters around it.
  if (state.host.hasAttribute('single-chapter')) return null
  for (let index = from + direction; ; index += direction) {
    const section = state.sections[index]
    if (!section) return null
    const isMissing = (state.failures.get(index) ?? 0) >= LAST_TRY
    if (section.linear !== 'no' && !isMissing && !state.empty.has(index)) return index
  }
}

/** The section after the edge. The other chapters of a scrolled strip are on screen by then. */
export function indexBeyond(state: PaginatorState, direction: Direction): number | null {
  const last = isScrolled(state) ? side(state, direction).at(-1) : undefined
  return adjacentIndex(state, direction, last?.index)
}

export function countFailure(state: PaginatorState, index: number): void {
  state.failures.set(index, (state.failures.get(index) ?? 0) + 1)
}

/** Vertical and right-to-left chapters stand alone. */
export function mayHaveNeighbours(state: PaginatorState): boolean {
  const { view, writing, promotion, arriving } = state
  return !!view && !writing.vertical && !writing.rtl && !promotion && !arriving
}

export function side(state: PaginatorState, direction: Direction): Neighbour[] {
  return direction > 0 ? state.after : state.before
}

/** Loads a chapter that already has its place beside the current one. */
export async function prepareNeighbour(
  state: PaginatorState,
  neighbour: Neighbour,
  onFailure: () => void,
): Promise<void> {
  const { view, index } = neighbour
  try {
    const doc = await view.load((doc) => prepareStyles(state, doc))
    if (isEmptyChapter(doc)) {
      state.empty.add(index)
      removeNeighbour(state, neighbour)
      state.afterMove.prepareNeighbours()
      return
    }
    if (!sameDirection(view.writing, state.writing)) {
      // Nothing is wrong with it: it is reached by leaving the current chapter.
      state.foreign.add(index)
      removeNeighbour(state, neighbour)
      return
    }
    view.render(measureLayout(state, view.writing))
    state.failures.delete(index)
    send(state, 'preview-load', { doc, index })
    if (!isScrolled(state) || !view.element.isConnected) return
    addOverlayer(state, view, index)
    settle(state, 'scroll')
  } catch (error) {
    if (!isBeside(state, neighbour)) return
    console.warn(`[Paginator] section ${index} could not be prepared:`, error)
    countFailure(state, index)
    removeNeighbour(state, neighbour)
    onFailure()
  }
}

/** Asks for the layer of marks over a chapter, which is handed over during the dispatch. */
export function addOverlayer(state: PaginatorState, view: ChapterView, index: number): void {
  const { document: doc } = view
  if (!doc) return
  const attach = (layer: typeof view.overlayer) => {
    view.overlayer = layer
  }
  send(state, 'create-overlayer', { doc, index, attach })
  view.expand()
}

function isBeside(state: PaginatorState, neighbour: Neighbour): boolean {
  return state.before.includes(neighbour) || state.after.includes(neighbour)
}

/** Takes a neighbour away with everything beyond it, since a gap would never be filled again. */
export function removeNeighbour(state: PaginatorState, neighbour: Neighbour): void {
  for (const list of [state.before, state.after]) {
    const place = list.indexOf(neighbour)
    if (place < 0) continue
    const removed = list.splice(place)
    for (const { view } of removed.reverse()) view.destroy()
    if (list === state.before) holdStill(state)
  }
}

export function removeNeighbours(state: PaginatorState, directions: Direction[] = [1, -1]): void {
  for (const direction of directions) {
    const [nearest] = side(state, direction)
    if (nearest) removeNeighbour(state, nearest)
  }
}
