import type { FrameBox } from './panelPlacement'

export interface SelectionBox extends FrameBox {
  /** The centres of the two selection handles, as fractions, where the page draws any. */
  startAnchor?: { x: number; y: number } | null
  endAnchor?: { x: number; y: number } | null
}

/** In screen pixels. */
export interface Hole {
  cx: number
  cy: number
  r: number
}

export interface ScreenRect {
  left: number
  top: number
  width: number
  height: number
}

const HOLE_RADIUS = 40
const SLIVER = 0.5

/** Where taps must reach the page, so that the handles that it draws can still be dragged. */
export function selectionHandleHoles(
  frame: ScreenRect | null | undefined,
  pos: SelectionBox | null | undefined,
  inner?: { width: number; height: number } | null,
): Hole[] {
  if (!frame) return []
  const { width, height } = inner ?? frame
  return [pos?.startAnchor, pos?.endAnchor].flatMap((center) =>
    center
      ? { cx: frame.left + center.x * width, cy: frame.top + center.y * height, r: HOLE_RADIUS }
      : [],
  )
}

/** Rectangles that cover the screen except for the holes' bounding squares, band by band. */
export function mergeHoleRects(
  holes: readonly Hole[],
  width: number,
  height: number,
): ScreenRect[] {
  const bandEdges = holes.flatMap(({ cy, r }) => [cy - r, cy + r])
  return cutInto(height, bandEdges).flatMap(([top, bottom]) => {
    const gaps = holes
      .filter(({ cy, r }) => cy - r <= top && cy + r >= bottom)
      .map(({ cx, r }) => [cx - r, cx + r] as const)
    return cutInto(width, gaps.flat())
      .filter(
        ([left, right]) =>
          !gaps.some(([from, to]) => left >= from - SLIVER && right <= to + SLIVER),
      )
      .map(([left, right]) => ({ left, top, width: right - left, height: bottom - top }))
  })
}

/** The stretches from 0 to `length` between the cuts, without slivers. */
function cutInto(length: number, cuts: number[]): [from: number, to: number][] {
  const edges = [0, length, ...cuts.filter((cut) => cut > 0 && cut < length)].sort((a, b) => a - b)
  return edges
    .slice(1)
    .map((to, i): [number, number] => [edges[i]!, to])
    .filter(([from, to]) => to - from >= SLIVER)
}
