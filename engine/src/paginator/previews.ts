import { pageColor } from './background'
import { ChapterView } from './chapter/chapterView'
import { currentPage, pageCount, pageLength } from './flow'
import {
  adjacentIndex,
  type Direction,
  prepareNeighbour,
  removeNeighbours,
  side,
} from './neighbours'
import type { Neighbour, PaginatorState } from './state'

/**
 * Paginated flow: near its ends the current chapter gets the facing page of the next or previous one
 * laid over its blank page, so that a turn across the edge arrives at text.
 */
export function preparePreviews(state: PaginatorState): void {
  const page = currentPage(state)
  if (page >= pageCount(state) - 2) preparePreview(state, 1)
  if (page <= 2) preparePreview(state, -1)
}

function preparePreview(state: PaginatorState, direction: Direction): void {
  const index = adjacentIndex(state, direction)
  const stack = side(state, direction)
  if (index === null || stack[0]?.index === index || state.foreign.has(index)) return
  removeNeighbours(state, [direction])

  const view = new ChapterView(state.sections[index]!)
  layOverBlankPage(state, view, direction)
  state.parts.container.append(view.element)
  const neighbour = { view, index, ready: Promise.resolve() }
  stack.push(neighbour)
  neighbour.ready = prepareNeighbour(state, neighbour, () => undefined)
}

/** The chapter just left stays loaded, so that turning back costs nothing. */
export function keepAsPreview(state: PaginatorState, left: Neighbour): void {
  const direction = left.index > state.index ? 1 : -1
  left.view.onExpand = () => undefined
  // Marks may change while the chapter is hidden; it gets new ones when it is entered again.
  left.view.overlayer = null
  layOverBlankPage(state, left.view, direction)
  left.view.expand()
  side(state, direction).push(left)
}

function layOverBlankPage(state: PaginatorState, view: ChapterView, direction: Direction): void {
  view.preview = direction
  Object.assign(view.element.style, {
    position: 'absolute',
    top: '0',
    left: direction > 0 ? `${nextPreviewStart(state)}px` : '0',
    width: `${pageLength(state)}px`,
    height: '100%',
    backgroundColor: pageColor(state),
  })
}

/** The current chapter has grown or shrunk, and its blank last page has moved. */
export function placeNextPreview(state: PaginatorState): void {
  const next = state.after[0]?.view
  if (next?.preview === 1) next.element.style.left = `${nextPreviewStart(state)}px`
}

/** Previews are opaque, since they lie over another page. */
export function colorPreviews(state: PaginatorState): void {
  for (const { view } of [...state.before, ...state.after]) {
    if (view.preview !== 0) view.element.style.backgroundColor = pageColor(state)
  }
}

function nextPreviewStart(state: PaginatorState): number {
  return pageLength(state) + (state.view?.expandedSize ?? 0)
}
