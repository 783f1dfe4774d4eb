import { rangeInChapter } from '../../footnotes/loneNote'
import type { ScreenPoint, SelectionPosition, SelectionSource } from '../../protocol'
import { buildContextSentence } from '../../sentence'
import { buildSnapshotFromRange } from '../../shared/text/contextSnapshot'
import { lineBreaksIn, spaceLineBreaks } from '../../shared/text/lineBreaks'
import { withoutSoftHyphens } from '../../shared/text/softHyphens'
import { resolveSelectionOffsets } from '../../shared/text/textOffsets'
import type { View } from '../../view'
import { isFootNoteOpen } from '../footnoteDialog'
import {
  type FramePlacement,
  framePlacement,
  keepOnPage,
  toFractions,
  toPagePoint,
} from '../frameGeometry'
import { sendToHost } from '../hostEvents'
import { openViews, page } from '../page'
import { clearCustomSelection } from './customSelection'
import { lineEndAt } from './handles'
import { getContextRoot, sentenceText } from './sentence'
import { getSentenceViewportRect } from './sentenceRect'

/** From the bottom of a line to the middle of the handle that hangs from it, in the chapter's pixels. */
const HANDLE_DISTANCE = 24

/**
 * Reports a word or a selection to the app; without a range the document's own selection. Returns the
 * CFI of what it has reported.
 */
export function handleSelection(
  view: View,
  doc: Document,
  index: number,
  range = getSelectionRange(doc.getSelection()),
  source: SelectionSource = 'tap',
): string | undefined {
  const text = withoutSoftHyphens(range?.toString() ?? '')
  if (!range || !text) return undefined
  const selection = {
    index,
    lang: 'en-US',
    cfi: selectionCfi(view, index, range),
    pos: { ...getPosition(range), ...handleAnchors(range) },
    sentenceRect: getSentenceViewportRect(range, view),
    text,
    contextText: buildRangeContextText(range),
    ...buildSnapshotFromRange(range),
    source,
    footnote: isFootNoteOpen(),
  }
  // The app confirms this later, but a quick second tap must already find the card open.
  page.cardVisible = true
  sendToHost('onSelectionEnd', selection)
  if (source === 'tap') page.view?.deselect()
  return selection.cfi
}

export function selectionCfi(view: View, index: number, range: Range): string {
  return view.getCFI(index, rangeInChapter(range))
}

/** The first range of a selection, if it holds anything. */
export function getSelectionRange(selection: Selection | null): Range | null {
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range?.collapsed ? null : range
}

/** The box of a piece of a chapter on the reader page. */
export function getPosition(target: Range | Element): SelectionPosition {
  const boxes = [...target.getClientRects()]
  if (boxes.length === 0) return { left: 0, top: 0, right: 0, bottom: 0 }
  const frame = framePlacement(documentOf(target))
  const start = toScreen(frame, {
    x: Math.min(...boxes.map(({ left }) => left)),
    y: Math.min(...boxes.map(({ top }) => top)),
  })
  const end = toScreen(frame, {
    x: Math.max(...boxes.map(({ right }) => right)),
    y: Math.max(...boxes.map(({ bottom }) => bottom)),
  })
  const columnCenter = centerOfColumn(documentOf(target), start.x, end.x)
  const box = { left: start.x, top: start.y, right: end.x, bottom: end.y }
  return columnCenter === undefined ? box : { ...box, columnCenter }
}

/** Nothing for a page of one column, and for text that reaches into both. */
function centerOfColumn(doc: Document, left: number, right: number): number | undefined {
  const { columnWidth, columnGap } = doc.defaultView!.getComputedStyle(doc.documentElement)
  const distance = Number.parseFloat(columnWidth) + Number.parseFloat(columnGap)
  const isAcross = page.view?.renderer.scrollProp === 'scrollLeft'
  if (!isAcross || Math.round(window.innerWidth / distance) !== 2) return undefined
  if (right <= 0.5) return 0.25
  return left >= 0.5 ? 0.75 : undefined
}

/** The sentence around a range, as it is kept with a staged word. */
function buildRangeContextText(range: Range): string {
  const root = getContextRoot(range)
  const { selStart, selEnd } = resolveSelectionOffsets(root, range)
  const breaks = lineBreaksIn(root)
  const sentence = buildContextSentence(
    spaceLineBreaks(sentenceText(root), breaks),
    selStart + breaks.filter((place) => place <= selStart).length,
    selEnd + breaks.filter((place) => place < selEnd).length,
    range.toString().trim(),
  )
  return withoutSoftHyphens(sentence)
}

export function clearSelection(): void {
  if (!page.view) return
  clearCustomSelection(false)
  page.cardVisible = false
  clearNativeSelection()
}

/** Leaves the selection with handles, over which the app may have drawn its lookup highlight. */
export function clearNativeSelection(): void {
  for (const view of openViews()) view.deselect()
  // Android can keep the system's handles up until the page's own selection is gone too.
  document.getSelection()?.removeAllRanges()
}

/** Where the app must let touches through to the handles. */
function handleAnchors(range: Range): Pick<SelectionPosition, 'startAnchor' | 'endAnchor'> {
  const start = lineEndAt(range, 'start')?.tip
  const end = lineEndAt(range, 'end')?.tip
  if (!start || !end) return {}
  const frame = framePlacement(documentOf(range))
  const anchorBelow = ({ x, y }: ScreenPoint) => toScreen(frame, { x, y: y + HANDLE_DISTANCE })
  return { startAnchor: anchorBelow(start), endAnchor: anchorBelow(end) }
}

/** From chapter coordinates to fractions of the page's window, no further than its edges. */
function toScreen(frame: FramePlacement, point: ScreenPoint): ScreenPoint {
  const { x, y } = toFractions(toPagePoint(frame, point))
  return { x: keepOnPage(x), y: keepOnPage(y) }
}

function documentOf(target: Range | Element): Document {
  return ('endContainer' in target ? target.endContainer : target).ownerDocument!
}
