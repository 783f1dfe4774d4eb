/*
 * Turns measured text boxes into SVG marks for annotations and bookmarks. Lines and areas get one
 * shape per box, while the ribbon and the picture look at the first box alone. Lines and
 * highlights hand a placing rule to one shared helper that makes filled rectangles; waves and
 * outlines build stroked groups themselves. Nothing is kept between calls and the result is not
 * attached anywhere, so the caller inserts it and draws again when the boxes change.
 */
import type { AnnotationBox } from '../shared/renderer'
import { svgElement } from './svg'

interface LineOptions {
  color?: string
  width?: number
  padding?: number
  writingMode?: string
}

interface AreaOptions {
  color?: string
  width?: number
  padding?: number
  radius?: number
}

/** Where the bookmarked column lies; the card copies pass zeroed bases with boxes moved to match. */
interface RibbonOptions {
  columnWidth?: number
  gap?: number
  contentLeft?: number
  contentTop?: number
  /** Ribbons already hanging in the column. */
  stack?: number
  /** How far above the text the ribbon begins, up to the edge of the screen. */
  topExtent?: number
  color?: string
}

/**
 * Lengths are in the units of the boxes, except that the notch is a share of the height: 26 × 0.22
 * cuts about 5.7 up into the lower edge.
 */
const RIBBON = { width: 18, height: 26, notch: 0.22, inset: 12, stackStep: 4, maxStack: 2 }

export function underline(
  boxes: AnnotationBox[],
  { color = 'red', width = 2, padding = 0, writingMode }: LineOptions = {},
): SVGElement {
  // The stroke straddles the edge of the box: with a bottom of 100 and a width of 2 it covers 99
  // to 101. In vertical text the right edge takes the place of the bottom.
  return filled(boxes, color, ({ left, top, right, bottom, width: across, height }) =>
    isVertical(writingMode)
      ? { x: right - width / 2 + padding, y: top, width, height }
      : { x: left, y: bottom - width / 2 + padding, width: across, height: width },
  )
}

export function strikethrough(
  boxes: AnnotationBox[],
  { color = 'red', width = 2, writingMode }: LineOptions = {},
): SVGElement {
  return filled(boxes, color, ({ left, top, right, bottom, width: across, height }) =>
    isVertical(writingMode)
      ? { x: (left + right) / 2, y: top, width, height }
      : { x: left, y: (top + bottom) / 2, width: across, height: width },
  )
}

export function squiggly(
  boxes: AnnotationBox[],
  { color = 'red', width = 2, padding = 0, writingMode }: LineOptions = {},
): SVGElement {
  // Without an empty fill the browser would close each open wave and paint its inside.
  const group = svgElement('g', { fill: 'none', stroke: color, 'stroke-width': width })
  const block = width * 1.5
  const vertical = isVertical(writingMode)
  for (const box of boxes) {
    const length = vertical ? box.height : box.width
    // Rounding to whole strokes lets the wave end exactly with the box: a length of 100 at width 2
    // gives a block of 3, 22 strokes and a step of about 4.55. A box shorter than 2.25 gets no
    // stroke at all, so the useless step is never written.
    const count = Math.round(length / block / 1.5)
    const step = length / count
    const start = vertical
      ? `M${box.right - width / 2 + padding} ${box.top}`
      : `M${box.left} ${box.bottom + width / 2 + padding}`
    const waves = Array.from({ length: count }, (_, i) => {
      // The path commands are relative, so the sign has to alternate to bring every second stroke
      // back to the base line.
      const aside = i % 2 === 0 ? block : -block
      return vertical ? `l${aside} ${step}` : `l${step} ${-aside}`
    })
    group.append(svgElement('path', { d: start + waves.join('') }))
  }
  return group
}

export function highlight(
  boxes: AnnotationBox[],
  { color = 'red', padding = 0 }: AreaOptions = {},
): SVGElement {
  return filled(boxes, color, (box) => areaOf(box, padding))
}

export function outline(
  boxes: AnnotationBox[],
  { color = 'red', width = 3, padding = 0, radius = 3 }: AreaOptions = {},
): SVGElement {
  const group = svgElement('g', { fill: 'none', stroke: color, 'stroke-width': width })
  group.append(...boxes.map((box) => svgElement('rect', { ...areaOf(box, padding), rx: radius })))
  return group
}

/** A bookmark's ribbon, hanging at the right end of the column that holds the first box. */
export function ribbon(
  [box]: AnnotationBox[],
  {
    columnWidth = 0,
    gap = 0,
    contentLeft = 0,
    contentTop = 0,
    stack = 0,
    topExtent = 0,
    color = '#3b82f6',
  }: RibbonOptions = {},
): SVGElement {
  const group = svgElement('g')
  // Written as a negation so that NaN is refused too. The caller still gets a group, only an empty
  // one.
  if (!box || !(columnWidth > 0)) {
    console.warn('[Bookmark] ribbon draw skipped:', { box, columnWidth })
    return group
  }
  // With columns of 340, a gap of 40 and content from 20, a box at 399.6 gives 380.6 / 380 and so
  // column 1; its ribbon then ends at 20 + 380 + 340 - 12 = 728.
  const stride = columnWidth + gap
  // One pixel more, since a box at the start of a column may be measured a fraction before it.
  const column = Math.max(0, Math.floor((box.left - contentLeft + 1) / stride))
  // Each ribbon already there shifts the new one 4 to the left, but from the third on they share
  // the shift of 8.
  const aside = Math.min(stack, RIBBON.maxStack) * RIBBON.stackStep
  const right = contentLeft + column * stride + columnWidth - RIBBON.inset - aside
  const left = right - RIBBON.width
  // A larger extent lengthens the ribbon upwards only, since its lower end is counted from the
  // text.
  const top = contentTop - Math.max(0, topExtent)
  const bottom = contentTop + RIBBON.height
  const points = [
    [left, top],
    [right, top],
    [right, bottom],
    [left + RIBBON.width / 2, bottom - RIBBON.height * RIBBON.notch],
    [left, bottom],
  ]
  const shape = svgElement('polygon', {
    points: points.map((point) => point.join(',')).join(' '),
    fill: color,
    'fill-opacity': 0.6,
  })
  shape.style.filter = 'drop-shadow(0 1px 2px rgba(0,0,0,0.25))'
  group.append(shape)
  return group
}

/** Shows a picture over the first box. */
export function copyImage([box]: AnnotationBox[], { src = '' }: { src?: string } = {}): SVGElement {
  if (!box) return svgElement('g')
  const { left, top, width, height } = box
  return svgElement('image', { href: src, x: left, y: top, width, height })
}

function filled(
  boxes: AnnotationBox[],
  color: string,
  place: (box: AnnotationBox) => Record<string, number>,
): SVGElement {
  const group = svgElement('g', { fill: color })
  group.append(...boxes.map((box) => svgElement('rect', place(box))))
  return group
}

function areaOf({ left, top, width, height }: AnnotationBox, padding: number) {
  return {
    x: left - padding,
    y: top - padding,
    width: width + 2 * padding,
    height: height + 2 * padding,
  }
}

/**
 * Anything else, a missing mode included, is drawn as horizontal text.
 */
function isVertical(writingMode: string | undefined): boolean {
  return writingMode === 'vertical-rl' || writingMode === 'vertical-lr'
}
