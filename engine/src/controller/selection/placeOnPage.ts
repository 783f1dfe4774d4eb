import type { ReaderSelection, ScreenPoint, SelectionPosition } from '../../protocol'
import type { RendererContent } from '../../shared/renderer'
import type { View } from '../../view'
import { findPlace } from '../../view/navigation'
import {
  type FramePlacement,
  framePlacement,
  keepOnPage,
  toFractions,
  toPagePoint,
} from '../frameGeometry'
import { openChapters, page } from '../page'
import { customSelection } from './customSelection'
import { lineEndAt } from './handles'
import { getSentenceViewportRect } from './sentenceRect'

/** From the bottom of a line to the middle of the handle that hangs from it, in the chapter's pixels. */
const HANDLE_DISTANCE = 24

/** Where the app must leave room for words and their sentence. */
export type WordsPlace = Pick<ReaderSelection, 'pos' | 'sentenceRect'>

/** The text that a CFI names, with its chapter if that is on screen. */
export function findOnPage(
  view: View,
  cfi: string,
): (RendererContent & { range?: Range }) | undefined | null {
  const target = view.resolveCFI(cfi)
  // A word of a note can also be on the page below.
  const chapter = openChapters().findLast(({ index }) => index === target?.index)
  return target && chapter && { ...chapter, range: findPlace(chapter.doc, target.anchor) }
}

export function placeOf(words: Range, view: View): WordsPlace {
  return {
    pos: { ...getPosition(words), ...handleAnchors(words) },
    sentenceRect: getSentenceViewportRect(words, view),
  }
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

/** Where the app must let touches through to the handles that the page draws, if it does. */
function handleAnchors(range: Range): Pick<SelectionPosition, 'startAnchor' | 'endAnchor'> {
  if (!customSelection.handles) return {}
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
