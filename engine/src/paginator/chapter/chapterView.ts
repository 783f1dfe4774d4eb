import { normalizeParagraphSpacing } from '../../paragraph-normalize'
import type { EngineSection } from '../../shared/book'
import { frameLoaded } from '../../shared/frameLoaded'
import type { AnnotationLayer } from '../../shared/renderer'
import { holdSection, type SectionHold } from '../../shared/sectionHold'
import { lastPaintedPage } from '../lastPaintedPage'
import { fitAlignment, followAlignment } from './alignment'
import { adaptLengths } from './bookLengths'
import {
  type ChapterLayout,
  layOutPages,
  layOutScroll,
  type PagesLayout,
  pageLengthOf,
  type ScrollLayout,
} from './chapterLayout'
import { getDirection, type Writing } from './direction'
import { answerBookQueries, type BookQuery, findBookQueries } from './mediaQueries'
import { limitMediaSize } from './mediaSize'
import { keepMarginsInside } from './negativeMargins'
import { returnPlacedText } from './placedText'
import { fitWideBlocks } from './wideBlocks'

declare global {
  interface Window {
    /** The host page's hook for new chapters; it must put off changes of their text to a later frame. */
    __nuvikDocReady?: (doc: Document) => void
  }
}

/** Content that passes a page's end by less than this is rounding, not another page. */
const ROUNDING = 0.5

/**
 * One chapter in a frame of its own, as large as the laid-out text. The frame loads where the element
 * stands and must stay there: a frame that gets a new parent starts over.
 */
export class ChapterView {
  readonly element = document.createElement('div')
  /** 1 shows only the first page (the chapter comes next), -1 only the last; 0 shows everything. */
  preview: -1 | 0 | 1 = 0
  /** Called whenever the text has taken on another size. */
  onExpand: () => void = () => undefined
  /** The document is there and laid out, even if nothing is in it. */
  loaded = false
  /** The browser fetches the fonts of a book only for a text that it lays out. */
  hasOwnFonts = false

  readonly #frame = document.createElement('iframe')
  readonly #section: EngineSection
  #document: Document | null = null
  #hold: SectionHold | null = null
  #overlayer: AnnotationLayer | null = null
  #writing: Writing = { vertical: false, rtl: false, mode: 'horizontal-ltr' }
  #layout: ChapterLayout | null = null
  #queries: BookQuery[] = []
  #expandedSize = 0
  #lastSizes = ''
  readonly #sizeObserver = new ResizeObserver(() => this.#fit())
  #cancelLoad: (reason: Error) => void = () => undefined
  readonly #cancelled = new Promise<never>((_, reject) => {
    this.#cancelLoad = reject
  })

  constructor(section: EngineSection) {
    this.#section = section
    // A removed frame never reports that it has loaded, so the wait for it must end here.
    this.#cancelled.catch(() => undefined)
    Object.assign(this.element.style, {
      boxSizing: 'content-box',
      position: 'relative',
      overflow: 'hidden',
      flex: '0 0 auto',
      width: '100%',
      height: '100%',
      display: 'flex',
      justifyContent: 'center',
      alignItems: 'center',
      contain: 'layout paint size',
      willChange: 'transform',
    })
    Object.assign(this.#frame.style, {
      overflow: 'hidden',
      border: '0',
      display: 'none',
      width: '100%',
      height: '100%',
      flex: '0 0 auto',
    })
    this.#frame.setAttribute('part', 'filter')
    // Some versions of WebKit deliver no events into a frame without scripts; chapters come without them.
    this.#frame.setAttribute('sandbox', 'allow-same-origin allow-scripts')
    this.#frame.setAttribute('scrolling', 'no')
    this.#frame.tabIndex = -1
    this.element.append(this.#frame)
  }

  /** Nothing until the chapter has loaded. */
  get document(): Document | null {
    return this.#document
  }

  get writing(): Writing {
    return this.#writing
  }

  /** Length of all pages together in the last layout by pages. */
  get expandedSize(): number {
    return this.#expandedSize
  }

  get overlayer(): AnnotationLayer | null {
    return this.#overlayer
  }

  set overlayer(layer: AnnotationLayer | null) {
    this.#overlayer?.element.remove()
    this.#overlayer = layer
    if (layer) this.element.append(layer.element)
  }

  /**
   * Loads the chapter's document, which the caller must lay out before the next frame is painted.
   * Fails when the section cannot be loaded, when its URL leads nowhere and after `destroy`.
   */
  async load(prepare: (doc: Document) => void): Promise<Document> {
    this.#hold = holdSection(this.#section)
    this.#frame.src = await this.whileKept(this.#hold.url)
    await this.whileKept(frameLoaded(this.#frame))
    const doc = this.#frame.contentDocument
    if (!doc?.documentElement) throw new Error('The chapter has no document')
    this.#document = doc
    runOptional(() => {
      this.#queries = findBookQueries(doc)
      answerBookQueries(this.#queries)
    })
    runOptional(() => adaptLengths(doc))
    runOptional(() => followAlignment(doc))
    this.hasOwnFonts = doc.fonts?.size !== 0
    prepare(doc)
    runOptional(() => window.__nuvikDocReady?.(doc))
    this.#frame.style.display = 'block'
    this.#writing = getDirection(doc)
    runOptional(() => returnPlacedText(doc))
    runOptional(() => normalizeParagraphSpacing(doc))
    if (!this.#writing.vertical) runOptional(() => keepMarginsInside(doc))
    return doc
  }

  /** Waits for something as long as the chapter is wanted; fails when it is destroyed. */
  whileKept<T>(result: Promise<T>): Promise<T> {
    return Promise.race([result, this.#cancelled])
  }

  /** Lays the document out; the first time also starts to follow its size. */
  render(layout: ChapterLayout): void {
    const doc = this.#document
    if (!doc) return
    this.#layout = layout
    answerBookQueries(this.#queries)
    this.#writing = getDirection(doc)
    if (layout.flow === 'scrolled') layOutScroll(doc, layout, this.#writing)
    else layOutPages(doc, layout, this.#writing)
    this.#fit()
    if (this.loaded) return
    this.loaded = true
    this.#sizeObserver.observe(doc.body ?? doc.documentElement)
    // Not every engine reports the new size when a late font arrives.
    doc.fonts?.ready.then(() => this.#fit())
  }

  /** Gives the frame, the element and the marks the size of the text. */
  expand(): void {
    const doc = this.#document
    const layout = this.#layout
    if (!doc?.documentElement || !layout || !this.element.isConnected) return
    if (layout.flow === 'scrolled') this.#expandScroll(doc, layout)
    else this.#expandPages(doc, layout)
    const { scrollWidth, scrollHeight } = doc.body ?? doc.documentElement
    // The frame can lag a step behind the text, where a book's styles depend on the frame's shape.
    const { width, height } = this.#frame.style
    const sizes = `${scrollWidth} ${scrollHeight} ${width} ${height}`
    if (sizes === this.#lastSizes) return
    this.#lastSizes = sizes
    this.onExpand()
  }

  /** Ends everything, a load still under way included, and gives the section back. */
  destroy(): void {
    this.#sizeObserver.disconnect()
    this.#cancelLoad(new Error('The chapter was removed'))
    this.onExpand = () => undefined
    this.element.remove()
    this.#hold?.release()
  }

  /** Pictures that came later are limited like the first ones. */
  #fit(): void {
    const doc = this.#document
    if (!doc?.defaultView || !this.#layout) return
    limitMediaSize(doc, this.#layout, this.#writing)
    if (!this.#writing.vertical) {
      fitAlignment(doc, this.#layout)
      fitWideBlocks(doc, this.#layout, () => this.#overlayer?.redraw())
    }
    this.expand()
  }

  /**
   * Call it for the chapter that is read from now on: a stop for Tab even without links, because the
   * browser's text cursor selects words there. With the focus in the one left, Tab would lead back.
   */
  takeKeyboard(left?: ChapterView): void {
    this.#frame.tabIndex = 0
    if (!left) return
    left.#frame.tabIndex = -1
    const { activeElement } = left.element.getRootNode() as Document | ShadowRoot
    if (activeElement !== left.#frame || !document.hasFocus()) return
    // What is selected there can still be copied.
    const hasSelection = left.#document?.getSelection()?.isCollapsed === false
    if (!hasSelection) this.#frame.focus({ preventScroll: true })
  }

  #expandPages(doc: Document, layout: PagesLayout): void {
    const [side, across] = this.#writing.vertical
      ? (['height', 'width'] as const)
      : (['width', 'height'] as const)
    const pageLength = pageLengthOf(layout, this.#writing)
    const size = this.#countPages(doc, pageLength) * pageLength
    this.#expandedSize = size

    const { style } = this.element
    style.padding = '0'
    style[side] = `${this.preview === 0 ? size + 2 * pageLength : pageLength}px`
    style[across] = '100%'
    style.justifyContent =
      this.preview === 0 ? 'center' : this.preview === 1 ? 'flex-start' : 'flex-end'
    this.#frame.style[side] = `${size}px`
    this.#frame.style[across] = '100%'
    this.#placeMarks(side, size, { [side === 'width' ? 'left' : 'top']: `${pageLength}px` })
  }

  #countPages(doc: Document, pageLength: number): number {
    const { vertical, rtl } = this.#writing
    if (!vertical && !rtl) {
      const last = lastPaintedPage(doc, pageLength)
      if (last !== null) return last + 1
    }
    // Measures every line of the text, which takes its time in a long chapter.
    const content = contentBox(doc)
    const root = doc.documentElement.getBoundingClientRect()
    const length = vertical
      ? content.bottom - root.top
      : rtl
        ? root.right - content.left
        : content.right - root.left
    return Math.max(0, Math.ceil((length - ROUNDING) / pageLength))
  }

  #expandScroll(doc: Document, layout: ScrollLayout): void {
    const [side, across] = this.#writing.vertical
      ? (['width', 'height'] as const)
      : (['height', 'width'] as const)
    // The text must have its final line length before it is measured.
    this.element.style[across] = this.#frame.style[across] = '100%'
    // Whole pixels, so that the places of stacked chapters are exact.
    const size = Math.ceil(doc.documentElement.getBoundingClientRect()[side])
    const margin = `${layout.margin}px`
    const { style } = this.element
    style.padding = side === 'height' ? `${margin} 0` : `0 ${margin}`
    style[side] = this.#frame.style[side] = `${size}px`
    style.justifyContent = 'center'
    this.#placeMarks(side, size, { margin: style.padding })
  }

  /** The marks lie exactly over the frame. */
  #placeMarks(side: 'width' | 'height', size: number, place: Record<string, string>): void {
    if (!this.#overlayer) return
    const full = { top: '0', left: '0', margin: '0', width: '100%', height: '100%' }
    Object.assign(this.#overlayer.element.style, full, { [side]: `${size}px` }, place)
    this.#overlayer.redraw()
  }
}

function contentBox(doc: Document): DOMRect {
  if (!doc.body) return doc.documentElement.getBoundingClientRect()
  const range = doc.createRange()
  range.selectNodeContents(doc.body)
  return range.getBoundingClientRect()
}

/** Runs an optional step: its failure must not keep the chapter from being shown. */
function runOptional(step: () => unknown): void {
  try {
    step()
  } catch (error) {
    console.warn('[Paginator] chapter shown without full preparation:', error)
  }
}
