import type { RendererContent } from '../shared/renderer'
import { isScrolled } from './flow'
import type { Neighbour, PaginatorState } from './state'

/** The chapters in the container from top to bottom, the current one among them. */
export function chaptersInOrder(state: PaginatorState): Pick<Neighbour, 'view' | 'index'>[] {
  const current = state.view ? [{ view: state.view, index: state.index }] : []
  return [...[...state.before].reverse(), ...current, ...state.after]
}

/** What the reader can see: the current chapter first, then the others of the scrolled window. */
export function shownContents(state: PaginatorState): RendererContent[] {
  const { view } = state
  if (!view?.document) return []
  const others = isScrolled(state)
    ? chaptersInOrder(state).filter(
        (chapter) =>
          chapter.view !== view &&
          chapter.view.loaded &&
          chapter.view.element.isConnected &&
          chapter.view.document,
      )
    : []
  return [{ view, index: state.index }, ...others].map((chapter) => ({
    index: chapter.index,
    overlayer: chapter.view.overlayer ?? undefined,
    doc: chapter.view.document!,
  }))
}
