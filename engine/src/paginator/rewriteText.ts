import { keepRanges } from '../shared/keepRanges'
import { chaptersInOrder } from './contents'
import type { PaginatorState } from './state'

/** Changes the text nodes of a chapter under its marks and under the place being read. */
export function rewriteText(state: PaginatorState, doc: Document, change: () => void): void {
  const chapter = chaptersInOrder(state).find(({ view }) => view.document === doc)
  const layer = chapter?.view.overlayer
  const { anchor } = state.reading
  const ranges = [...(layer?.ranges ?? [])]
  if (typeof anchor === 'object' && 'startContainer' in anchor) ranges.push(anchor)
  keepRanges(doc, ranges, change)
  layer?.redraw()
}
