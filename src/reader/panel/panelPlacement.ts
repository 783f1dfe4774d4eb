import { clamp } from '../../utils/clamp'

/** Edges as fractions of the reader frame's inner window. */
export interface FrameBox {
  left: number
  top: number
  right: number
  bottom: number
  /** Middle of the column that holds the box, on a page of two. */
  columnCenter?: number
}

export interface SentenceBox extends FrameBox {
  /** In pixels: the height of one line, and half its leading, which `top` and `bottom` include. */
  lineHeight?: number
  gap?: number
}

export type PlacementRule = 'avoid' | 'center'

/** In pixels of the frame's inner window. */
interface PanelPlacement {
  direction: 'down' | 'up' | 'center'
  /** The panel's top edge for "down", its bottom edge for "up". */
  anchor: number
  maxHeight: number
  left: number
  width: number
}

interface PlacementInput {
  sentenceRect?: SentenceBox | null
  /** The selection's own box, avoided when the sentence is not known. */
  pos?: FrameBox | null
  viewportW: number
  viewportH: number
  safeTop?: number
  safeBottom?: number
  placement?: PlacementRule
}

const LOOKUP_PANEL_MAX_HEIGHT_RATIO = 0.5
/** A side with this much room is taken outright. */
const LOOKUP_PANEL_MIN_RATIO = 0.4
/** With less height than this, the panel covers the sentence except for its first line. */
const LINE_FALLBACK_RATIO = 0.35
const MIN_HEIGHT = 120
/** Holds a word and its meaning; a low or enlarged window gives it at the sentence's cost. */
const READABLE_HEIGHT = 160
const MAX_WIDTH = 420
const SIDE_MARGINS = 32
const DEFAULT_ANCHOR_FROM_BOTTOM = 140

/** Where the panel stands so that the looked-up sentence stays visible; null in a frame without size. */
export function computePanelPlacement(input: PlacementInput): PanelPlacement | null {
  const { sentenceRect, pos, viewportW, viewportH, safeTop = 0, safeBottom = viewportH } = input
  if (viewportW <= 0 || viewportH <= 0) return null
  const width = clamp(viewportW - SIDE_MARGINS, 0, MAX_WIDTH)
  const middle = (viewportW - width) / 2
  const beside = (pos?.columnCenter ?? 0.5) * viewportW - width / 2
  const edge = SIDE_MARGINS / 2
  const column = { width, left: clamp(beside, edge, viewportW - width - edge) }
  const tallest = viewportH * LOOKUP_PANEL_MAX_HEIGHT_RATIO
  const heightIn = (space: number) => Math.round(clamp(tallest, MIN_HEIGHT, Math.max(space, 0)))

  const avoid = (top: number, bottom: number): PanelPlacement => {
    const below = safeBottom - bottom
    const above = top - safeTop
    const enough = viewportH * LOOKUP_PANEL_MIN_RATIO
    return below >= enough || below >= above
      ? { ...column, direction: 'down', anchor: bottom, maxHeight: heightIn(below) }
      : { ...column, direction: 'up', anchor: top, maxHeight: heightIn(above) }
  }

  if (input.placement === 'center') {
    const maxHeight = heightIn(safeBottom - safeTop)
    return { width, left: middle, direction: 'center', anchor: 0, maxHeight }
  }
  const box = sentenceRect ?? pos
  if (!box) {
    const anchor = viewportH - DEFAULT_ANCHOR_FROM_BOTTOM
    return { ...column, direction: 'down', anchor, maxHeight: tallest }
  }
  const besideBox = avoid(box.top * viewportH, box.bottom * viewportH)
  if (!sentenceRect || besideBox.maxHeight >= viewportH * LINE_FALLBACK_RATIO) return besideBox

  const lineTop = box.top * viewportH + (sentenceRect.gap ?? 0)
  const besideLine = avoid(lineTop, lineTop + (sentenceRect.lineHeight ?? 0))
  // A sentence may begin on the page before.
  return { ...besideLine, anchor: clamp(besideLine.anchor, safeTop, viewportH) }
}

/** Where the panel stands in the frame once its content is known. */
export function fitPanel(
  { direction, anchor, maxHeight }: PanelPlacement,
  contentHeight: number,
  { safeTop, viewportH }: { safeTop: number; viewportH: number },
): { top: number; height: number } {
  const room = viewportH - safeTop
  const height = Math.min(contentHeight, Math.max(maxHeight, READABLE_HEIGHT), room)
  const top = { down: anchor, up: anchor - height, center: (viewportH - height) / 2 }[direction]
  return { top: clamp(top, safeTop, viewportH - height), height }
}
