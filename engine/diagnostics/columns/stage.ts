import { buildColumnCloneCard, type ColumnCard, type ColumnCardSpec } from '../../src/column-clone'
import { extractColumnRanges } from '../../src/column-extract'
import { wait } from '../../src/paginator/animation'
import { layOutPages } from '../../src/paginator/chapter/chapterLayout'
import { getDirection } from '../../src/paginator/chapter/direction'
import { buildStream, type TextStream } from '../textStream'
import { writeSampleDoc } from './sampleChapter'

/** The sample chapter, laid out in the page's frame as the reader lays out a chapter. */
export interface Stage {
  doc: Document
  root: HTMLElement
  /** As measured: layout rounds to device pixels, and the error would add up from column to column. */
  geo: { contentLeft: number; colW: number; step: number }
  stream: TextStream
  /** What each column holds. */
  ranges: (Range | null)[]
}

export const PAGE_W = 393
export const PAGE_H = 820
/** Top and bottom in px, side in percent. */
export const M = { top: 28, bottom: 28, side: 8 }
export const GAP = (M.side / (100 - M.side)) * PAGE_W
export const COL_W_FLOAT = PAGE_W - GAP
export const COL_W_TRUNC = Math.trunc(COL_W_FLOAT)
export const STEP = COL_W_FLOAT + GAP
export const SLOT_LEFT = GAP / 2
const CONTENT_H = PAGE_H - M.top - M.bottom

/** A character that moves by more px than this has moved. */
export const TOL = 0.5

const FONT_WAIT_MS = 1500

export async function prepare(): Promise<Stage> {
  const frame = document.querySelector<HTMLIFrameElement>('#stage')!
  Object.assign(frame.style, { width: `${PAGE_W}px`, height: `${PAGE_H}px` })
  const doc = frame.contentDocument!
  writeSampleDoc(doc)
  applyTrackLayout(doc)
  await Promise.race([doc.fonts?.ready, wait(FONT_WAIT_MS)])

  // Writing the document has replaced its root element.
  const root = doc.documentElement
  const { paddingLeft, paddingRight } = getComputedStyle(root)
  const width = root.scrollWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
  const geo = measureGeometry(doc)
  const ranges = extractColumnRanges(doc, {
    pageCount: Math.max(1, Math.ceil((width + 1) / STEP)),
    startX: geo.contentLeft - root.scrollLeft,
    columnWidth: geo.colW,
    gap: geo.step - geo.colW,
  })
  return { doc, root, geo, stream: buildStream(doc.body), ranges }
}

/** Mounts a card beside the body, where the reader has its cards; the caller removes it. */
export function buildCard(
  { doc }: Stage,
  range: Range,
  changes?: Partial<ColumnCardSpec>,
): ColumnCard {
  return buildColumnCloneCard(doc, range, {
    pageWidth: PAGE_W,
    pageHeight: PAGE_H,
    columnWidth: COL_W_FLOAT,
    contentHeight: CONTENT_H,
    left: SLOT_LEFT,
    top: M.top,
    zIndex: 50,
    backgroundColor: '',
    ...changes,
  })
}

function applyTrackLayout(doc: Document): void {
  const spacing = { margin: M.top, topMargin: M.top, bottomMargin: M.bottom, gap: GAP }
  const size = { width: PAGE_W, height: PAGE_H, columnWidth: COL_W_FLOAT }
  layOutPages(doc, { flow: 'paginated', ...size, ...spacing }, getDirection(doc))
}

function measureGeometry({ documentElement: root, body }: Document): Stage['geo'] {
  const track = body.getBoundingClientRect()
  const contentLeft = track.left + root.scrollLeft
  const colW = root.getBoundingClientRect().width - 2 * contentLeft
  const steps = Math.round((track.width - colW) / (colW + GAP))
  return { contentLeft, colW, step: steps > 0 ? (track.width - colW) / steps : colW + GAP }
}
