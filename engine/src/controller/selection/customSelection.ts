import type { ScreenPoint } from '../../protocol'
import type { RendererContent } from '../../shared/renderer'
import type { View } from '../../view'
import { alongLines } from '../annotations/alongLines'
import { sendToHost } from '../hostEvents'
import {
  type Handles,
  makeHandles,
  positionHandles,
  removeHandles,
  type SelectionEnd,
} from './handles'
import { unlockScroll } from './scrollLock'
import { drawSelection, removeTint, tintSelection } from './selectionShape'

/**
 * The selection that the page keeps and draws itself where the system's own is switched off. There is
 * one for all chapters on screen.
 */
interface CustomSelection {
  active: boolean
  view: View | null
  doc: Document | null
  /** Section index of the document. */
  index: number
  range: Range | null
  handles: Handles | null
  /** The finger whose long press made the selection, until it lifts. */
  originTouchId: number | null
  /** The end that a finger moves: the other one once the finger has passed it. */
  movingEnd: SelectionEnd
  drag: HandleDrag | null
  /** Clicks before this time, in ms since the epoch, belong to a long press or a drag. */
  suppressClickUntil: number
}

/** A finger that holds a handle. */
interface HandleDrag {
  touchId: number
  /** Where the tip of the handle is now. */
  tip: ScreenPoint
  /** From the finger to the tip, and on to the text that the handle selects. */
  toTip: ScreenPoint
  toText: ScreenPoint
}

const LAYER_KEY = 'nuvik-custom-selection'
/** Browsers send the click some time after the finger has lifted. */
const CLICK_SUPPRESSION_MS = 2500

export const customSelection: CustomSelection = {
  active: false,
  view: null,
  doc: null,
  index: 0,
  range: null,
  handles: null,
  originTouchId: null,
  movingEnd: 'end',
  drag: null,
  suppressClickUntil: 0,
}
// The renderer turns no pages while it is active.
window.__nuvikCustomSel = customSelection

export function suppressClicks(): void {
  customSelection.suppressClickUntil = Date.now() + CLICK_SUPPRESSION_MS
}

/** A new press has begun, and its click is its own. */
export function restoreClicks(): void {
  customSelection.suppressClickUntil = 0
}

/** The click that follows a long press or the drag of a handle is no tap. */
export function isClickSuppressed(): boolean {
  return Date.now() < customSelection.suppressClickUntil
}

/** Paints the selection and puts its handles in place, for which the chapter needs an annotation layer. */
export function drawCustomSelection(): void {
  const { doc, range } = customSelection
  if (!doc || !range) return
  const layer = chapters().find((chapter) => chapter.doc === doc)?.overlayer
  if (!layer) {
    tintSelection(doc, range)
    return
  }
  const handles = handlesIn(doc)
  const paint = alongLines(doc, drawSelection)
  layer.add(LAYER_KEY, range, (boxes) => {
    // The layer draws again whenever the text has moved, and the handles must go with it.
    const { drag, movingEnd } = customSelection
    positionHandles(handles, range, drag && { end: movingEnd, tip: drag.tip })
    return paint(boxes)
  })
}

function handlesIn(doc: Document): Handles {
  const { handles } = customSelection
  if (handles?.start.catcher.ownerDocument === doc) return handles
  // A chapter that was dropped and shown again is another document.
  if (handles) removeHandles(handles)
  customSelection.handles = makeHandles(doc)
  return customSelection.handles
}

/** Ends the selection; `notify` reports that to the app, unless the app itself has asked for it. */
export function clearCustomSelection(notify: boolean): void {
  unlockScroll()
  if (!customSelection.active) return
  Object.assign(customSelection, { active: false, range: null, originTouchId: null })
  removeCustomSelectionVisuals()
  if (notify) sendToHost('onSelectionCleared')
}

/** A chapter can be left while a finger selects in it, and then that finger never seems to lift. */
export function endLostSelection(): void {
  if (!customSelection.active || customSelection.doc?.defaultView) return
  customSelection.drag = null
  clearCustomSelection(true)
}

function removeCustomSelectionVisuals(): void {
  for (const { overlayer } of chapters()) overlayer?.remove(LAYER_KEY)
  if (customSelection.doc) removeTint(customSelection.doc)
  if (customSelection.handles) removeHandles(customSelection.handles)
  customSelection.handles = null
}

/** None after the window of a footnote has closed. */
function chapters(): RendererContent[] {
  const { view } = customSelection
  return view?.book ? view.renderer.getContents() : []
}
