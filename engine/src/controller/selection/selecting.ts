import type { ScreenPoint } from '../../protocol'
import type { View } from '../../view'
import { caretAt, getWordRangeAtPoint } from '../../word-range'
import { customSelection, drawCustomSelection, suppressClicks } from './customSelection'
import { setCatchersEnabled, snapHandles } from './handles'
import { handleSelection } from './payload'
import { lockScroll, unlockScroll } from './scrollLock'

/** Selects the word under a long press, if there is one; the finger can go on to extend it. */
export function beginCustomSelection(
  view: View,
  doc: Document,
  index: number,
  { x, y }: ScreenPoint,
  touchId: number,
): void {
  const range = getWordRangeAtPoint(doc, x, y)
  if (!range) return
  Object.assign(customSelection, { active: true, view, doc, index, range })
  Object.assign(customSelection, { originTouchId: touchId, movingEnd: 'end' })
  suppressClicks()
  lockScroll(view)
  drawCustomSelection()
  setCatchersEnabled(customSelection.handles, false)
  report()
}

/**
 * Moves one end of the selection to the text under a point. Past the other end, the finger takes that
 * one along from then on; the selection is never left empty.
 */
export function updateCustomRangeToPoint({ x, y }: ScreenPoint): void {
  const { doc, range, movingEnd } = customSelection
  if (!doc || !range) return
  setCatchersEnabled(customSelection.handles, false)
  const caret = caretAt(doc, x, y)
  if (!caret) return
  const fixed = range.cloneRange()
  fixed.collapse(movingEnd === 'end')
  const isBefore = caret.compareBoundaryPoints(Range.START_TO_START, fixed) < 0
  const [start, end] = isBefore ? [caret, fixed] : [fixed, caret]
  start.setEnd(end.endContainer, end.endOffset)
  if (!start.toString()) return
  customSelection.range = start
  customSelection.movingEnd = isBefore ? 'start' : 'end'
  drawCustomSelection()
}

/** The finger has lifted: the handles come to rest and the app learns what is selected. */
export function finalizeCustomSelection(): void {
  unlockScroll()
  const { active, handles, range } = customSelection
  if (!active || !range) return
  if (handles) snapHandles(handles, range)
  suppressClicks()
  setCatchersEnabled(handles, true)
  report()
}

function report(): void {
  const { view, doc, index, range } = customSelection
  if (view && doc && range) handleSelection(view, doc, index, range.cloneRange(), 'drag')
}
