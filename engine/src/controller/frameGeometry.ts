import type { ScreenPoint } from '../protocol'
import { clamp } from '../shared/clamp'

/** Where a chapter's frame stands on the reader page; pages of fixed layout are also scaled. */
export interface FramePlacement {
  left: number
  top: number
  scaleX: number
  scaleY: number
}

export function framePlacement(doc: Document): FramePlacement {
  const frame = doc.defaultView?.frameElement
  if (!frame) return { left: 0, top: 0, scaleX: 1, scaleY: 1 }
  const { left, top } = frame.getBoundingClientRect()
  const [, matrix] = /^matrix\((.+)\)$/.exec(getComputedStyle(frame).transform) ?? []
  const [scaleX = 1, , , scaleY = 1] = matrix?.split(',').map(Number) ?? []
  return { left, top, scaleX, scaleY }
}

/** From the viewport of a chapter document to that of the reader page. */
export function toPagePoint(frame: FramePlacement, { x, y }: ScreenPoint): ScreenPoint {
  return { x: frame.scaleX * x + frame.left, y: frame.scaleY * y + frame.top }
}

export function toChapterPoint(frame: FramePlacement, { x, y }: ScreenPoint): ScreenPoint {
  return { x: (x - frame.left) / frame.scaleX, y: (y - frame.top) / frame.scaleY }
}

/** A point of the reader page as fractions of its window, the form in which the app gets places. */
export function toFractions({ x, y }: ScreenPoint): ScreenPoint {
  return { x: x / window.innerWidth, y: y / window.innerHeight }
}

/** What lies off the page counts as lying at its edge. */
export function keepOnPage(fraction: number): number {
  return clamp(fraction, 0, 1)
}
