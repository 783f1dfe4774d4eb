import { svgElement } from '../../overlayer/svg'
import { lineHeightOf } from '../../shared/lineHeight'
import type { AnnotationBox } from '../../shared/renderer'

const DEFAULT_COLOR = 'rgba(255,255,255,0.08)'
const SHADOW = 'drop-shadow(0 1px 3px rgba(0,0,0,0.35))'
/** Room on both sides of a line. */
const PADDING = 2
const RADIUS = 8
const UNDERLINE_COLOR = 'rgba(91,156,246,0.95)'
/** Boxes that are no further apart than this touch each other. */
const TOUCHING = 2
const SAME_LINE = 1.5

type Point = readonly [x: number, y: number]

interface Strip {
  x: number
  y: number
  w: number
  h: number
}

/** One outline around the lines of a sentence; each column, and each paragraph, has its own. */
export function drawSentence(
  boxes: AnnotationBox[],
  paragraph: Element,
  color?: string,
): SVGElement {
  const group = svgElement('g', { fill: color || DEFAULT_COLOR })
  const lines = mergeRectsToLines(boxes.filter(({ width }) => width > 0))
  // From top to bottom, the lines of two columns would alternate.
  const columns = groupLinesByColumn(lines, Number.POSITIVE_INFINITY)
  const [distance = lineHeightOf(paragraph)] = columns.flatMap(
    (column) => inferLineHeight(column) ?? [],
  )
  const pitch = Math.max(
    distance,
    // Tightly set lines are closer together than their letters are high.
    0.92 * Math.max(...lines.map(({ height }) => height)),
  )
  for (const block of groupLinesByColumn(lines, pitch / 2)) {
    // Every line is as high as the distance between two of them, so that the shape has no gaps.
    const strips = block.map(({ left, top, bottom, width }) => ({
      x: left - PADDING,
      y: (top + bottom - pitch) / 2,
      w: width + 2 * PADDING,
      h: pitch,
    }))
    const path = svgElement('path', { d: staircasePath(strips, RADIUS) })
    path.style.filter = SHADOW
    group.append(path)
  }
  return group
}

/** One bar for each line, also where a word has been marked and consists of several boxes. */
export function drawUnderline(boxes: AnnotationBox[]): SVGElement {
  const group = svgElement('g', { fill: UNDERLINE_COLOR })
  for (const { left, bottom, width } of mergeRectsToLines(boxes)) {
    group.append(svgElement('rect', { x: left, y: bottom + 2, width, height: 1.5, rx: 0.75 }))
  }
  return group
}

/** Lines from top to bottom; two columns at the same height are two lines. */
function mergeRectsToLines(boxes: AnnotationBox[]): AnnotationBox[] {
  const lines: AnnotationBox[] = []
  for (const box of boxes) {
    const line = lines.find(
      (other) => Math.abs(other.top - box.top) < SAME_LINE && areTouching(other, box),
    )
    if (line) widen(line, box)
    else lines.push({ ...box })
  }
  return lines.sort((a, b) => a.top - b.top || a.left - b.left)
}

/** The lines of each column, cut where they are further apart than `maxGap`. */
function groupLinesByColumn(lines: AnnotationBox[], maxGap: number): AnnotationBox[][] {
  const columns: { left: number; right: number; lines: AnnotationBox[] }[] = []
  for (const line of lines) {
    const { left, right } = line
    const column = columns.find((other) => areTouching(other, line))
    if (!column) {
      columns.push({ left, right, lines: [line] })
      continue
    }
    column.left = Math.min(column.left, left)
    column.right = Math.max(column.right, right)
    column.lines.push(line)
  }
  return columns.flatMap((column) => {
    const groups: AnnotationBox[][] = []
    for (const line of column.lines) {
      const above = groups.at(-1)?.at(-1)
      if (above && line.top - above.bottom <= maxGap) groups.at(-1)!.push(line)
      else groups.push([line])
    }
    return groups
  })
}

/** The distance of two lines that follow each other; a gap between paragraphs is wider than that. */
function inferLineHeight(lines: AnnotationBox[]): number | undefined {
  const distances = lines.slice(1).flatMap((line, i) => {
    const above = lines[i]!
    const distance = line.top - above.top
    const height = Math.max(line.height, above.height)
    return distance > 0.9 * height && distance <= 1.6 * height ? [distance] : []
  })
  return distances.length > 0 ? Math.min(...distances) : undefined
}

/** The outline around strips that lie below each other, with rounded corners inside and outside. */
function staircasePath(strips: Strip[], radius: number): string {
  const corners = cornersOf(strips)
  const pieces = corners.map((corner, i) => {
    const command = i === 0 ? 'M' : 'L'
    const before = corners.at(i - 1)!
    const after = corners[(i + 1) % corners.length]!
    const r = Math.min(radius, distance(corner, before) / 2, distance(corner, after) / 2)
    if (r < 0.2) return [command, ...corner]
    return [command, ...towards(corner, before, r), 'Q', ...corner, ...towards(corner, after, r)]
  })
  return [...pieces.flat(), 'Z'].join(' ')
}

/** Clockwise from the upper left. */
function cornersOf(strips: Strip[]): Point[] {
  const first = strips[0]!
  const last = strips.at(-1)!
  const rightSide = strips.flatMap(({ x, y, w, h }, i): Point[] => {
    const next = strips[i + 1]
    return next
      ? [
          [x + w, next.y],
          [next.x + next.w, next.y],
        ]
      : [[x + w, y + h]]
  })
  const leftSide = strips.slice(1).flatMap(({ x, y }, i): Point[] => [
    [strips[i]!.x, y],
    [x, y],
  ])
  const corners: Point[] = [
    [first.x, first.y],
    [first.x + first.w, first.y],
    ...rightSide,
    [last.x, last.y + last.h],
    ...leftSide.reverse(),
  ]
  return corners.filter((corner, i) => i === 0 || distance(corner, corners[i - 1]!) > 0.01)
}

function distance([x1, y1]: Point, [x2, y2]: Point): number {
  return Math.hypot(x1 - x2, y1 - y2)
}

/** The point at a distance from a corner on the way to the next one. */
function towards([x, y]: Point, target: Point, way: number): Point {
  const share = way / distance([x, y], target)
  return [x + (target[0] - x) * share, y + (target[1] - y) * share]
}

function areTouching(
  a: Pick<AnnotationBox, 'left' | 'right'>,
  b: Pick<AnnotationBox, 'left' | 'right'>,
): boolean {
  return a.left <= b.right + TOUCHING && a.right >= b.left - TOUCHING
}

function widen(line: AnnotationBox, { left, top, right, bottom }: AnnotationBox): void {
  line.left = Math.min(line.left, left)
  line.top = Math.min(line.top, top)
  line.right = Math.max(line.right, right)
  line.bottom = Math.max(line.bottom, bottom)
  line.width = line.right - line.left
  line.height = line.bottom - line.top
}
