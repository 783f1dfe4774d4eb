import type { ScreenPoint } from '../../protocol'
import { clamp } from '../../shared/clamp'
import type { View } from '../../view'
import { caretAt, getWordRangeAtPoint } from '../../word-range'
import { framePlacement, toChapterPoint, toPagePoint } from '../frameGeometry'
import { customSelection, drawCustomSelection, suppressClicks } from './customSelection'
import { setCatchersEnabled, snapHandles } from './handles'
import { handleSelection } from './payload'
import { getScrollContainer, lockScroll, unlockScroll } from './scrollLock'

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
export function updateCustomRangeToPoint(point: ScreenPoint): void {
  const { view, doc, range, movingEnd } = customSelection
  if (!view || !doc || !range) return
  setCatchersEnabled(customSelection.handles, false)
  const { x, y } = onScreen(view, doc, point)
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

/** A finger at the edge of the page must not reach the text of the next one, which lies right beside it. */
function onScreen(view: View, doc: Document, point: ScreenPoint): ScreenPoint {
  const box = getScrollContainer(view)?.getBoundingClientRect()
  if (!box) return point
  const frame = framePlacement(doc)
  const { x, y } = toPagePoint(frame, point)
  return toChapterPoint(frame, {
    x: clamp(x, box.left + 1, box.right - 1),
    y: clamp(y, box.top + 1, box.bottom - 1),
  })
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
