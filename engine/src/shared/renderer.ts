import type { Anchor, EngineBook, MaybePromise, NavigationTarget, PageSide, TocItem } from './book'

/**
 * What the book view drives. Both renderer elements have the required members; the optional ones
 * exist only on `tessary-paginator`, and `tessary-fxl` counts as having nothing to say there.
 */
export interface Renderer extends HTMLElement {
  open(book: EngineBook): void
  /** Ignored while a page turn runs and for an index outside the sections. */
  goTo(target: MaybePromise<NavigationTarget | null | undefined>): Promise<unknown>
  /** Turns a page, or in scrolled flow a screen or `distance` pixels. */
  prev(distance?: number): Promise<unknown>
  next(distance?: number): Promise<unknown>
  /** The current section first, then whatever else is on screen; empty before the first section. */
  getContents(): RendererContent[]
  destroy(): void

  readonly scrolled?: boolean
  readonly atStart?: boolean
  readonly atEnd?: boolean
  /** Length of the current section in pages; paginated flow counts a blank one at each end. */
  readonly pages?: number
  /** Page in the middle of the viewport; the first text page is 1 in paginated flow, 0 in scrolled. */
  readonly page?: number
  /** True while a card gesture or a chapter jump runs; taps are ignored meanwhile. */
  readonly cardGestureBusy?: boolean
  scrollToAnchor?(anchor: Anchor | null | undefined, select?: boolean): Promise<unknown>

  /** Distance from the start of the text to the start of the viewport. */
  readonly start?: number
  /** The axis along which pages or lines follow each other. */
  readonly scrollProp?: 'scrollLeft' | 'scrollTop'
  readonly writingMode?: string
  prevSection?(): Promise<unknown>
  nextSection?(): Promise<unknown>
  /** Scrolled flow: restores a position saved in pixels from the start of the section. */
  setScrollPosition?(distance: number): void
  /** The reading styles of all sections, font faces apart so that a new colour reloads no font. */
  setStyles?(styles: readonly [fonts: string, main: string]): void
  setContentOpacity?(opacity: string, transitionMs?: number): void
  /** The text that is on screen. */
  getExposureRange?(): { range: Range; index: number } | null
  /** True once a section has turned out to show nothing: a move to it ends in another one. */
  isEmptySection?(index: number): boolean
  /**
   * Call it before text nodes of a document are replaced, and the returned function afterwards, or
   * the marks on the document and the place being read are lost. The text itself has to stay the
   * same.
   */
  keepText?(doc: Document): () => void
}

/** A section document on screen; fixed layout gives the document alone. */
export interface RendererContent {
  doc: Document
  index?: number
  overlayer?: AnnotationLayer
}

/** The marks drawn over one section document, by key; the latest addition lies on top. */
export interface AnnotationLayer {
  readonly element: SVGElement
  add(
    key: string,
    range: Range | ((root: Node) => Range),
    draw: DrawAnnotation,
    options?: DrawOptions,
  ): void
  remove(key: string): void
  /** The ranges that are drawn, as the layer holds them. */
  readonly ranges: Range[]
  redraw(): void
  /** Key and range of the topmost mark under a point of the document's viewport, or an empty list. */
  hitTest(point: { x: number; y: number }): [key: string, range: Range] | []
  /** The marks that have boxes between two x positions, with only those boxes. */
  exportWindow(x0: number, x1: number): ExportedAnnotation[]
}

export interface AnnotationBox {
  left: number
  top: number
  right: number
  bottom: number
  width: number
  height: number
}

/** Options pass through untouched; each drawing reads its own. */
export type DrawOptions = Record<string, unknown>

export type DrawAnnotation = (boxes: AnnotationBox[], options?: DrawOptions) => SVGElement

export interface ExportedAnnotation {
  draw: DrawAnnotation
  options?: DrawOptions
  rects: AnnotationBox[]
}

/** Details of the renderers' events. Only the touch events bubble and leave the shadow root. */
export interface RendererEvents {
  relocate: RendererLocation
  /** A section document became current. */
  load: SectionDocument
  /** A neighbouring section document is ready off screen or in the scroll window. */
  'preview-load': SectionDocument
  /** Sent before a new section replaces the old one, which waits until `resolve` is called. */
  'prepare-view': { doc: Document; resolve: () => void }
  /** Asks for the annotation layer of a section; answered through `attach` during the dispatch. */
  'create-overlayer': SectionDocument & { attach: (layer: AnnotationLayer) => void }
  /** A restored scroll position has settled. */
  'location-ready': null
  /** A navigation has finished, whichever way it ended. */
  navigated: null
  doctouchstart: DocumentTouch
  doctouchmove: DocumentTouch
  doctouchend: DocumentTouch
}

export interface SectionDocument {
  doc: Document
  index: number
}

/** A document of a fixed-layout page knows its side of the spread and its scale. */
export interface FixedLayoutDocument extends Document {
  position?: PageSide
  scale?: number
}

export interface DocumentTouch {
  touch: Touch
  touchState: TouchState | null
}

/** One touch sequence, in screen pixels and milliseconds. */
export interface TouchState {
  x: number
  y: number
  t: number
  /** Speed of the last step in px/ms, positive when the finger moves to the left or up. */
  vx: number
  vy: number
  pinched: boolean
  direction: 'none' | 'horizontal' | 'vertical'
  startTouch: { x: number; y: number }
  delta: { x: number; y: number }
  startScroll: number
  startPage: number
  lockedOffset: number | null
  axis: 'scrollLeft' | 'scrollTop'
}

/** A renderer's report of where the reader is. */
export interface RendererLocation {
  reason?: RelocateReason
  /** The visible text; null in fixed layout. */
  range: Range | null
  /** Where to come back to: the same text, or the part of it that begins with what was asked for. */
  place?: Range
  index: number
  /** Position within the section; absent while it has no pages yet. */
  fraction?: number
  /** Share of the section that one page covers; absent in scrolled flow. */
  size?: number
  /** Scrolled flow only: the same as `fraction`. */
  chapterFraction?: number
  /** Scrolled flow only: pixels from the top of the section to the top of the viewport. */
  scrollTop?: number
  /** Scrolled flow only: how far the text has come into view, maybe in a later section. */
  end?: { index: number; fraction: number }
}

export type RelocateReason = 'snap' | 'page' | 'scroll' | 'anchor'

/** The view's account of a position, from which the page controller builds its report to the app. */
export interface ViewLocation extends Partial<BookProgress> {
  /** Fraction of the book; 0 whenever it cannot be computed. */
  fraction: number
  tocItem: TocItem | null | undefined
  pageItem: TocItem | null | undefined
  /** CFI of the visible text, or of the section when the renderer reports none. */
  cfi: string
  /** CFI of the place to come back to. */
  returnCfi: string
  range: Range | null
  chapterLocation: { current: number; total: number }
  /** Estimated pages of the whole book, at least 1. */
  bookCurrentPage: number
  bookTotalPages: number
  chapterFraction?: number
  scrollTop?: number
}

/** A position in terms of the whole book. */
export interface BookProgress {
  fraction: number
  section: { current: number; total: number }
  /** Locations of a fixed number of bytes: at the position, at the end of the page, in the book. */
  location: { current: number; next: number; total: number }
  /** Reading-time units left in the section and in the book. */
  time: { section: number; total: number }
}
