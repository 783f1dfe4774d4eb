import { keepRanges } from '../../shared/text/keepRanges'
import { chaptersInOrder } from '../contents'
import type { PaginatorState } from '../state'
import { isRange } from './anchorBox'

/**
 * Call it before text nodes of a chapter are replaced; the returned function restores its marks and
 * the place in it.
 */
export function keepText(state: PaginatorState, doc: Document): () => void {
  const chapter = chaptersInOrder(state).find(({ view }) => view.document === doc)
  const layer = chapter?.view.overlayer
  const { anchor } = state.reading
  const ranges = [...(layer?.ranges ?? [])]
  if (typeof anchor !== 'number' && isRange(anchor)) ranges.push(anchor)
  const putBack = keepRanges(doc, ranges)
  return () => {
    putBack()
    layer?.redraw()
  }
}
