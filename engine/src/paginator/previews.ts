import { pageColor } from './background'
import { ChapterView } from './chapterView'
import { currentPage, pageCount, pageLength } from './flow'
import {
  adjacentIndex,
  type Direction,
  prepareNeighbour,
  removeNeighbours,
  side,
} from './neighbours'
import type { PaginatorState } from './state'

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
  view.preview = direction
  Object.assign(view.element.style, {
    position: 'absolute',
    top: '0',
    left: direction > 0 ? `${nextPreviewStart(state)}px` : '0',
    width: `${pageLength(state)}px`,
    height: '100%',
    backgroundColor: pageColor(state),
  })
  state.parts.container.append(view.element)
  const neighbour = { view, index, ready: Promise.resolve() }
  stack.push(neighbour)
  neighbour.ready = prepareNeighbour(state, neighbour, () => undefined)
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
