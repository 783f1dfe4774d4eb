import type { BookLink } from '../footnotes'
import type { DrawAnnotation, DrawOptions, SectionDocument, ViewLocation } from '../shared/renderer'

/** What `tessary-view` tells its page. These events neither bubble nor leave the element. */
export interface ViewEvents {
  /** The reading position changed. */
  relocate: ViewLocation
  /** A section document became the current one and answers taps. */
  load: SectionDocument
  /** A neighbouring section document is ready. */
  'preview-load': SectionDocument
  /** A section has a new, empty annotation layer: time to draw its annotations. */
  'create-overlay': { index: number }
  'draw-annotation': {
    draw: (drawing: DrawAnnotation, options?: DrawOptions) => void
    annotation: Annotation
    doc: Document
    range: Range
  }
  'show-annotation': { value: string; index: number; range: Range; wordRange?: Range | null }
  /** A tap outside annotations, in coordinates of the page; the index is null outside the text. */
  'click-view': { x: number; y: number; index: number | null }
  'click-image': { img: HTMLImageElement }
  /** Cancelling either of the two takes the link away from the view. */
  link: BookLink
  'external-link': BookLink
}

/** The view reads only the value, a CFI with or without a prefix, and hands the rest on. */
export interface Annotation {
  value: string
  [field: string]: unknown
}

/** Returns false when a listener cancelled the event. */
export function emit<K extends keyof ViewEvents>(
  target: EventTarget,
  type: K,
  detail: ViewEvents[K],
): boolean {
  const cancelable = type === 'link' || type === 'external-link'
  return target.dispatchEvent(new CustomEvent(type, { detail, cancelable }))
}
