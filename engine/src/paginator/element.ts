/*
 * Custom element that holds one `PaginatorState` and hands it to the functions of the neighbouring
 * modules, which do the measuring, turning and loading. The constructor builds that state and ties
 * browser events to it. Changes of size, flow or layout attributes end in `relayout`, which reads
 * the attributes and CSS properties afresh, so these must be written before it runs. Native
 * scrolling goes through `followScroll`, which tells the reader's movement from the paginator's
 * own by `scroll.expected`. Leaving the page stops only gestures and restoring; `destroy` gives up
 * the chapters themselves.
 */
import type { Anchor, EngineBook, MaybePromise, NavigationTarget } from '../shared/book'
import type { Renderer, RendererContent, SectionDocument, TouchState } from '../shared/renderer'
import { applyBackground } from './background'
import { shownContents } from './contents'
import { hasTurned, relayout } from './currentChapter'
import {
  chapterLength,
  currentPage,
  isScrolled,
  lastPosition,
  pageCount,
  pageLength,
  position,
  type ScrollAxis,
  scrollAxis,
  sideAlong,
  writePosition,
} from './flow'
import { logIdentity } from './identityLog'
import { setOverflow } from './layoutPass'
import { navigate } from './navigation'
import { adjacentIndex, mayHaveNeighbours, removeNeighbours } from './neighbours'
import { keepText } from './place/keepText'
import { stopMoves } from './place/moves'
import { restorePosition, stopWatchingRestore } from './place/restore'
import { holdReadText, scrollToAnchor } from './place/scrollToAnchor'
import { exposedRange, settle } from './place/settle'
import { colorPreviews, preparePreviews } from './previews'
import { enterNeighbour, maintainWindow } from './scrollWindow'
import { buildShadow } from './shadow'
import { type ChapterStyles, createState, type PaginatorState } from './state'
import { setOpacity, setStyles } from './styles'
import { toggleCardMode, warmUpCards } from './turning/cardMode'
import { discardCards, releaseCards } from './turning/cards'
import { isAtEnd, isAtStart, turnPage } from './turning/pageTurns'
import { snap } from './turning/snap'
import { bindTouch, listenToTouch, listenToWheel, restOnPage } from './turning/touch'

/** Layout attributes and the custom properties behind them. */
const LAYOUT_PROPERTIES: Record<string, string> = {
  gap: '--_gap',
  'top-margin': '--_top-margin',
  'bottom-margin': '--_bottom-margin',
  'max-inline-size': '--_max-inline-size',
  'max-column-count': '--_max-column-count',
  'column-threshold': '--_column-threshold',
}

/** After two fingers on a trackpad, Safari sends no `scrollend`. */
const REST_MS = 150

/** Shows reflowable books, as pages or as one scrolled strip. What it does lies in the files beside. */
export class Paginator extends HTMLElement implements Renderer {
  /**
   * Spreading in the keys of `LAYOUT_PROPERTIES` means that an entry added there is observed and
   * handled without another change here.
   */
  static readonly observedAttributes = [
    'flow',
    'background-color',
    'card-gesture-active',
    'no-swipe',
    'max-block-size',
    'bgimg-url',
    'bgimg-blur',
    'bgimg-opacity',
    'bgimg-fit',
    ...Object.keys(LAYOUT_PROPERTIES),
  ]

  readonly #state: PaginatorState
  /**
   * A `ResizeObserver` also reports once when it starts to observe. With no chapter yet, or a
   * container without size, `relayout` returns at once.
   */
  readonly #sizeObserver = new ResizeObserver(() => this.render())
  readonly #colorScheme = matchMedia('(prefers-color-scheme: dark)')
  /**
   * Kept in a field because `destroy` has to remove the very function that was added as listener.
   */
  readonly #recolor = () => this.#state.view && applyBackground(this.#state)

  constructor() {
    super()
    const state = createState(this, buildShadow(this), {
      enterNeighbour: (reason) => {
        // Logged before the switch, so that the entry shows the index and positions that led to
        // it.
        logIdentity(state, reason)
        return enterNeighbour(state)
      },
      prepareNeighbours: () => {
        if (isScrolled(state)) maintainWindow(state)
        else if (mayHaveNeighbours(state)) preparePreviews(state)
      },
    })
    this.#state = state
    this.#sizeObserver.observe(state.parts.container)
    state.parts.container.addEventListener('scroll', () => followScroll(state))
    state.parts.container.addEventListener('scrollend', () => restOnPage(state))
    listenToTouch(state, this)
    // Events inside a chapter's document do not bubble out to this element, so each document that
    // loads, preview or chapter, gets touch listeners of its own.
    const bindDocument = (event: Event) =>
      bindTouch(state, (event as CustomEvent<SectionDocument>).detail.doc)
    this.addEventListener('load', bindDocument)
    this.addEventListener('preview-load', bindDocument)
    this.addEventListener('load', () => warmUpCards(state))
    listenToWheel(state, this)
    this.#colorScheme.addEventListener('change', this.#recolor)
  }

  /**
   * Runs on every removal from the page, even when the element is only moved, and therefore leaves
   * the current chapter in the state. `restoring` must not stay true: `writePosition` does not
   * update `pin` while it is set.
   */
  disconnectedCallback(): void {
    releaseCards(this.#state)
    discardCards(this.#state)
    clearTimeout(this.#state.jump.pullTimer)
    stopWatchingRestore(this.#state)
    this.#state.restoring = false
  }

  /**
   * A removed attribute arrives as null, and `setProperty` with null takes the property away, so
   * that `measureLayout` falls back to 0 or to whatever the stylesheet gives.
   */
  attributeChangedCallback(name: string, _old: string | null, value: string | null): void {
    const state = this.#state
    const { style } = state.parts.top
    const property = LAYOUT_PROPERTIES[name]
    if (property) {
      style.setProperty(property, value)
      this.render()
    } else if (name === 'flow') {
      // Cards go before the new layout; the `flow` attribute already has its new value here, so
      // `isScrolled` answers for the new flow.
      releaseCards(state)
      this.render({ flowChanged: true })
    } else if (name === 'background-color') {
      style.setProperty('--_background-color', value)
      colorPreviews(state)
      discardCards(state)
    } else if (name === 'card-gesture-active') {
      toggleCardMode(state)
    } else if (name === 'max-block-size') {
      style.setProperty('--_max-block-size', value)
    } else if (name === 'no-swipe') {
      // `setOverflow` looks at this attribute only for pages that run sideways; in the other cases
      // its result would be the same.
      if (!isScrolled(state) && !state.writing.vertical) setOverflow(state)
    } else if (name.startsWith('bgimg-')) {
      applyBackground(state)
    }
  }

  open(book: EngineBook): void {
    this.#state.sections = book.sections
  }

  /**
   * True for the whole of a chapter jump, including the wait for the next chapter, since
   * `jumpChapter` resets the flag only in its `finally`.
   */
  get cardGestureBusy(): boolean {
    const { cards, jump } = this.#state
    return jump.isActive || !!cards.layer?.busy
  }

  get sections(): EngineBook['sections'] {
    return this.#state.sections
  }

  render({ flowChanged = false } = {}): void {
    relayout(this.#state, { flowChanged })
  }

  get scrolled(): boolean {
    return isScrolled(this.#state)
  }

  get scrollProp(): ScrollAxis {
    return scrollAxis(this.#state)
  }

  get sideProp(): 'width' | 'height' {
    return sideAlong(this.#state)
  }

  get vertical(): boolean {
    return this.#state.writing.vertical
  }

  get writingMode(): string | undefined {
    return this.#state.view?.writing.mode
  }

  get size(): number {
    return pageLength(this.#state)
  }

  get viewSize(): number {
    return chapterLength(this.#state)
  }

  get start(): number {
    return position(this.#state)
  }

  get end(): number {
    return this.start + this.size
  }

  /**
   * In paginated flow the blank page in front is page 0 and the text begins on page 1. With pages
   * of 400 and a position of 800, (800 + 200) / 400 gives page 2.
   */
  get page(): number {
    return currentPage(this.#state)
  }

  /**
   * Includes the blank page at each end: a chapter 2800 long with pages of 400 has 7, of which 5
   * hold text.
   */
  get pages(): number {
    return pageCount(this.#state)
  }

  get atStart(): boolean {
    return isAtStart(this.#state)
  }

  get atEnd(): boolean {
    return isAtEnd(this.#state)
  }

  /**
   * Replaces the native method and moves only along the scroll axis: `scrollBy(30, 5)` in a
   * container that scrolls down moves by 5. The signs are the browser's, not turned round for text
   * that runs to the left. `scroll.expected` stays untouched, so `followScroll` treats the
   * movement like the reader's.
   */
  override scrollBy(x?: ScrollToOptions | number, y = 0): void {
    const dx = typeof x === 'number' ? x : (x?.left ?? 0)
    const dy = typeof x === 'number' ? y : (x?.top ?? 0)
    const isAcross = this.scrollProp === 'scrollLeft'
    this.#state.parts.container.scrollBy({
      left: isAcross ? dx : 0,
      top: isAcross ? 0 : dy,
      behavior: 'instant',
    })
  }

  setScrollPosition(distance: number): void {
    restorePosition(this.#state, distance)
  }

  snap(vx: number, vy: number, touchState?: TouchState): Promise<void> {
    return snap(this.#state, vx, vy, touchState)
  }

  scrollToAnchor(anchor: Anchor | null | undefined, select?: boolean): Promise<void> {
    return scrollToAnchor(this.#state, anchor, select)
  }

  async goTo(target: MaybePromise<Partial<NavigationTarget> | null | undefined>): Promise<void> {
    if (this.#state.scroll.turning) return
    const place = await target
    // An index outside the book is ignored, while a target without any index still goes on to
    // `navigate`.
    if (place?.index !== undefined && !this.sections[place.index]) return
    await navigate(this.#state, place ?? {})
  }

  prev(distance?: number): Promise<void> {
    return turnPage(this.#state, -1, distance)
  }

  next(distance?: number): Promise<void> {
    return turnPage(this.#state, 1, distance)
  }

  prevSection(): Promise<void> {
    return this.#goToSection(adjacentIndex(this.#state, -1))
  }

  nextSection(): Promise<void> {
    return this.#goToSection(adjacentIndex(this.#state, 1))
  }

  async firstSection(): Promise<void> {
    // The search starts at -1, one before the first section, so the first one itself can be found;
    // `lastSection` starts one past the end for the same reason.
    const index = adjacentIndex(this.#state, 1, -1)
    if (index !== null) await this.goTo({ index })
  }

  async lastSection(): Promise<void> {
    const index = adjacentIndex(this.#state, -1, this.sections.length)
    if (index !== null) await this.goTo({ index })
  }

  /** At an end of the book there is none, and the navigation only reports that it is over. */
  #goToSection(index: number | null): Promise<void> {
    return this.goTo(index === null ? {} : { index })
  }

  getExposureRange(): { range: Range; index: number } | null {
    try {
      return exposedRange(this.#state)
    } catch {
      return null
    }
  }

  isEmptySection(index: number): boolean {
    return this.#state.empty.has(index)
  }

  getContents(): RendererContent[] {
    return shownContents(this.#state)
  }

  keepText(doc: Document): () => void {
    return keepText(this.#state, doc)
  }

  setStyles(styles: ChapterStyles): void {
    // The place has to be held before the styles change the size of the text. A full layout
    // follows only when the writing direction has changed.
    holdReadText(this.#state)
    setStyles(this.#state, styles)
    colorPreviews(this.#state)
    if (hasTurned(this.#state)) this.render()
  }

  setContentOpacity(opacity: string | number, transitionMs = 180): void {
    setOpacity(this.#state, String(opacity), transitionMs)
  }

  destroy(): void {
    const state = this.#state
    // Disconnected first, so that no change of size asks for a layout while the chapters are being
    // taken down. The pending frame and timers are cancelled because they would otherwise run on a
    // state without a view.
    this.#sizeObserver.disconnect()
    this.#colorScheme.removeEventListener('change', this.#recolor)
    stopMoves(state)
    cancelAnimationFrame(state.scroll.reportFrame)
    clearTimeout(state.scroll.restTimer)
    clearTimeout(state.retryTimer)
    state.pin = null
    removeNeighbours(state)
    state.arriving?.destroy()
    state.arriving = null
    state.view?.destroy()
    state.view = null
  }
}

/** Native scrolling is reported once per frame; the writes of our own have reported themselves. */
function followScroll(state: PaginatorState): void {
  const { scroll, cards } = state
  // Comes before the comparison below: a correction goes through `writePosition`, which sets
  // `expected`, and is thus recognised as our own.
  stopAtBookEnds(state)
  clearTimeout(scroll.restTimer)
  // Every scroll event starts the wait again, so it ends 150 ms after the last one.
  scroll.restTimer = window.setTimeout(() => restOnPage(state), REST_MS)
  if (scroll.animating || scroll.snapping || cards.layer?.active) return
  // With 800 expected, 800.5 is our own write after rounding, but 803 is the reader's. `expected`
  // is then cleared, so that passing 800 again later still counts as reading.
  if (scroll.expected !== null && Math.abs(position(state) - scroll.expected) <= 1) return
  scroll.expected = null
  cancelAnimationFrame(scroll.reportFrame)
  scroll.reportFrame = requestAnimationFrame(() => settle(state, 'scroll'))
}

/** Some engines let the track be pulled past its ends, where there is no page. */
function stopAtBookEnds(state: PaginatorState): void {
  if (isScrolled(state)) return
  const place = position(state)
  // Only the ends of the book are held; elsewhere a pull past the track is left alone. The 1 pixel
  // allows for rounding: with a last position of 2000, 2000.6 stays and 2001.5 is set back.
  if (place < 0 && isAtStart(state)) writePosition(state, 0)
  else if (place > lastPosition(state) + 1 && isAtEnd(state)) {
    writePosition(state, lastPosition(state))
  }
}
