import { boxesOf } from './overlayer/boxes'
import {
  copyImage,
  highlight,
  outline,
  ribbon,
  squiggly,
  strikethrough,
  underline,
} from './overlayer/drawings'
import { svgElement } from './overlayer/svg'
import type {
  AnnotationBox,
  AnnotationLayer,
  DrawAnnotation,
  DrawOptions,
  ExportedAnnotation,
} from './shared/renderer'

/** Keys of the sentence being read aloud: taps pass through it to whatever lies below. */
export const READ_ALOUD_KEY_PREFIX = 'nuvik-tts:'

/**
 * How marks mix with the page below them. Drawn plainly they would also tint the letters, so a light page
 * sets "multiply", which leaves dark letters dark, and a dark page "screen".
 */
export const BLEND_MODE_PROPERTY = '--annotation-blend-mode'

interface Entry {
  range: Range
  draw: DrawAnnotation
  options: DrawOptions | undefined
  element: SVGElement
  boxes: AnnotationBox[]
}

/**
 * The marks over one chapter. The layer lies exactly over the chapter's frame, so rectangles measured
 * in the chapter are its drawing coordinates; they are kept until the next redraw, so that taps and
 * card turns need no layout.
 */
export class Overlayer implements AnnotationLayer {
  static readonly underline = underline
  static readonly strikethrough = strikethrough
  static readonly squiggly = squiggly
  static readonly highlight = highlight
  static readonly outline = outline
  static readonly ribbon = ribbon
  static readonly copyImage = copyImage

  readonly element = svgElement('svg')
  readonly #entries = new Map<string, Entry>()
  readonly #doc: Document

  constructor(doc: Document) {
    this.#doc = doc
    Object.assign(this.element.style, {
      position: 'absolute',
      top: '0',
      left: '0',
      width: '100%',
      height: '100%',
      pointerEvents: 'none',
      mixBlendMode: `var(${BLEND_MODE_PROPERTY}, normal)`,
    })
  }

  add(
    key: string,
    range: Range | ((root: Node) => Range),
    draw: DrawAnnotation,
    options?: DrawOptions,
  ): void {
    this.remove(key)
    const marked = typeof range === 'function' ? range(this.element.getRootNode()) : range
    const boxes = boxesOf(marked, this.#doc)
    const element = this.#draw(draw, boxes, options)
    this.#entries.set(key, { range: marked, draw, options, element, boxes })
  }

  remove(key: string): void {
    this.#entries.get(key)?.element.remove()
    this.#entries.delete(key)
  }

  get ranges(): Range[] {
    return Array.from(this.#entries.values(), ({ range }) => range)
  }

  redraw(): void {
    const entries = [...this.#entries.values()]
    // All measuring comes before all drawing, so the page is laid out once and not once per mark.
    for (const entry of entries) entry.boxes = boxesOf(entry.range, this.#doc)
    for (const entry of entries) {
      entry.element.remove()
      entry.element = this.#draw(entry.draw, entry.boxes, entry.options)
    }
  }

  hitTest({ x, y }: { x: number; y: number }): [key: string, range: Range] | [] {
    for (const [key, { range, boxes, options }] of [...this.#entries].reverse()) {
      // A ribbon hangs at the top of its page and covers nothing at the place that it marks.
      if (key.startsWith(READ_ALOUD_KEY_PREFIX) || options?.__ribbon) continue
      const hit = boxes.some(
        ({ left, top, right, bottom }) => left <= x && x < right && top <= y && y < bottom,
      )
      if (hit) return [key, range]
    }
    return []
  }

  exportWindow(x0: number, x1: number): ExportedAnnotation[] {
    return [...this.#entries.values()].flatMap(({ draw, options, boxes }) => {
      const rects = boxes.filter(({ left, right }) => right > x0 && left < x1)
      return rects.length > 0 ? [{ draw, options, rects }] : []
    })
  }

  #draw(draw: DrawAnnotation, boxes: AnnotationBox[], options?: DrawOptions): SVGElement {
    const element = draw(boxes, options)
    element.style.pointerEvents = 'none'
    this.element.append(element)
    return element
  }
}
