import { loadPage, type PageFrame } from './fixed-layout/pageFrame'
import { DEFAULT_SIZE, type PageSize, pageSizeOf } from './fixed-layout/pageSize'
import { buildSpreads, type Spread } from './fixed-layout/spreads'
import { watchSwipes } from './fixed-layout/swipes'
import type {
  BookRendition,
  EngineBook,
  EngineSection,
  MaybePromise,
  NavigationTarget,
  PageSide,
} from './shared/book'
import type { RelocateReason, Renderer, RendererContent, RendererEvents } from './shared/renderer'

interface ShownPage extends PageFrame {
  side: PageSide
  section?: EngineSection
  size?: PageSize
}

/**
 * Shows books made of pages of a fixed size, one or two at a time, each in a frame of its natural size
 * that is scaled as a whole.
 */
export class FixedLayout extends HTMLElement implements Renderer {
  static readonly observedAttributes = ['single-chapter']

  book?: EngineBook
  rtl = false
  spread?: string
  defaultViewport: BookRendition['viewport']
  readonly #root = this.attachShadow({ mode: 'closed' })
  readonly #sizeObserver = new ResizeObserver(() => this.#layOut())
  #spreads: Spread[] = []
  /** What was asked for last, so that quick turns count on; its pages may still be on their way. */
  #wanted: { spread: number; side: PageSide } = { spread: -1, side: 'center' }
  #shown: { spread: number; side: PageSide; pages: ShownPage[] } | null = null
  #loading = new AbortController()
  /** Phones have no keys. Without swiping the app shows buttons instead. */
  readonly #listenToSwipes = watchSwipes((direction) => {
    if (this.hasAttribute('no-swipe')) return
    void this.#turn((direction === 'left') === this.rtl ? -1 : 1)
  })

  constructor() {
    super()
    const style = document.createElement('style')
    style.textContent = `:host {
      display: flex; justify-content: center; align-items: center; width: 100%; height: 100%;
    }`
    this.#root.append(style)
    this.#sizeObserver.observe(this)
    this.#listenToSwipes(this)
  }

  open(book: EngineBook): void {
    this.book = book
    this.rtl = book.dir === 'rtl'
    this.spread = book.rendition?.spread
    this.defaultViewport = book.rendition?.viewport
    // A note has no facing page, and its own may lie outside the reading order.
    this.#spreads = this.hasAttribute('single-chapter')
      ? book.sections.map((center) => ({ center }))
      : buildSpreads(book)
  }

  attributeChangedCallback(): void {
    if (this.book) this.open(this.book)
  }

  /** Section index of the page in front, or -1. */
  get index(): number {
    const section = this.#frontPage?.section
    return section ? this.book!.sections.indexOf(section) : -1
  }

  /** True once the last page is seen, be it in front or beside the front page. */
  get atEnd(): boolean {
    const { spread, side } = this.#wanted
    const last = this.rtl ? 'left' : 'right'
    const isHidden = this.#isPortrait && side !== last && this.#spreads[spread]?.[last]
    return spread >= 0 && spread === this.#spreads.length - 1 && !isHidden
  }

  async goTo(target: MaybePromise<NavigationTarget | null | undefined>): Promise<void> {
    const section = this.book?.sections[(await target)?.index ?? -1]
    if (!section) return
    const place = this.getSpreadOf(section)
    if (!place) throw new Error('This page is not part of the reading order')
    await this.goToSpread(place.index, place.side)
  }

  select(target: MaybePromise<NavigationTarget | null | undefined>): Promise<void> {
    return this.goTo(target)
  }

  getSpreadOf(section: EngineSection): { index: number; side: PageSide } | undefined {
    for (const [index, spread] of this.#spreads.entries()) {
      for (const side of ['left', 'right', 'center'] as const) {
        if (spread[side] === section) return { index, side }
      }
    }
    return undefined
  }

  /** Shows a spread with one of its sides in front; the newest request wins. */
  async goToSpread(index: number, side: PageSide, reason?: RelocateReason): Promise<void> {
    const spread = this.#spreads[index]
    if (!spread) return
    const front = spread.center ? 'center' : !spread.left ? 'right' : !spread.right ? 'left' : side
    this.#wanted = { spread: index, side: front }
    this.#loading.abort()
    let hadKeys = this.#hasKeys
    if (this.#shown?.spread !== index) {
      this.#loading = new AbortController()
      const { signal } = this.#loading
      const pages = await this.#load(spread, signal)
      // After a jump to a page that cannot be shown, the old one stays and the caller must know.
      const failed = reason !== 'page' && !pages.some(({ doc }) => doc)
      if (signal.aborted || failed) {
        for (const page of pages) page.remove()
        if (signal.aborted) return
        if (this.#shown) this.#wanted = this.#shown
        throw new Error('The page could not be loaded')
      }
      hadKeys = this.#hasKeys
      for (const page of this.#shown?.pages ?? []) page.remove()
      this.#shown = { spread: index, side: front, pages }
    }
    this.#shown.side = front
    this.#layOut()
    // The page that was left has taken the focus along.
    if (hadKeys) this.#frontPage?.iframe.focus({ preventScroll: true })
    this.#emit('relocate', { reason, range: null, index: this.index, fraction: 0, size: 1 })
  }

  next(): Promise<void> {
    return this.#turn(1)
  }

  prev(): Promise<void> {
    return this.#turn(-1)
  }

  getContents(): RendererContent[] {
    const front = this.#frontPage
    const pages = [...(this.#shown?.pages ?? [])].sort((a, b) => +(b === front) - +(a === front))
    return pages.flatMap(({ doc, section }) =>
      doc && section ? [{ doc, index: this.book!.sections.indexOf(section) }] : [],
    )
  }

  destroy(): void {
    this.#sizeObserver.disconnect()
    this.#loading.abort()
    for (const page of this.#shown?.pages ?? []) page.remove()
    this.#shown = null
  }

  get #frontPage(): ShownPage | undefined {
    return this.#shown?.pages.find(({ side }) => side === this.#shown?.side)
  }

  get #hasKeys(): boolean {
    return document.hasFocus() && this.#root.activeElement !== null
  }

  /** On an upright screen one page is seen at a time, unless the book wants both. */
  get #isPortrait(): boolean {
    const { width, height } = this.getBoundingClientRect()
    return this.spread !== 'both' && this.spread !== 'portrait' && height > width
  }

  async #turn(step: 1 | -1): Promise<void> {
    if (this.hasAttribute('single-chapter')) return
    const { spread, side } = this.#wanted
    const rightwards = this.rtl ? step < 0 : step > 0
    const [near, far] = rightwards ? (['left', 'right'] as const) : (['right', 'left'] as const)
    const isHidden = this.#isPortrait && side === near && this.#spreads[spread]?.[far]
    if (isHidden) await this.goToSpread(spread, far, 'page')
    else await this.goToSpread(spread + step, near, 'page')
  }

  async #load(spread: Spread, signal: AbortSignal): Promise<ShownPage[]> {
    const pages: ShownPage[] = []
    for (const side of spread.center ? (['center'] as const) : (['left', 'right'] as const)) {
      const section = spread[side]
      const frame = await loadPage(this.#root, section, side, signal)
      const page: ShownPage = { ...frame, side, section }
      pages.push(page)
      if (signal.aborted) break
      if (!page.doc || !section) continue
      this.#listenToSwipes(page.doc)
      this.#emit('load', { doc: page.doc, index: this.book!.sections.indexOf(section) })
      page.size = pageSizeOf(page.doc, this.defaultViewport)
    }
    return pages
  }

  #layOut(): void {
    const front = this.#frontPage
    if (!this.#shown || !front) return
    const { pages } = this.#shown
    const { width, height } = this.getBoundingClientRect()
    const portrait = this.#isPortrait
    // A blank page is as large as the one it faces.
    const known = pages.find(({ size }) => size)?.size ?? DEFAULT_SIZE
    const sizes = pages.map(({ size }) => size ?? known)
    const seen = portrait ? [front.size ?? known] : sizes
    const scale = Math.min(
      width / seen.reduce((sum, size) => sum + size.width, 0),
      height / Math.max(...seen.map((size) => size.height)),
    )
    for (const [i, page] of pages.entries()) {
      const size = sizes[i]!
      if (page.doc) page.doc.scale = scale
      Object.assign(page.iframe.style, {
        width: `${size.width}px`,
        height: `${size.height}px`,
        transform: `scale(${scale})`,
        transformOrigin: 'top left',
        display: page.doc ? 'block' : 'none',
      })
      Object.assign(page.box.style, {
        width: `${size.width * scale}px`,
        height: `${size.height * scale}px`,
        overflow: 'hidden',
        display: portrait && page !== front ? 'none' : 'block',
      })
    }
  }

  #emit<K extends keyof RendererEvents>(type: K, detail: RendererEvents[K]): void {
    this.dispatchEvent(new CustomEvent(type, { detail }))
  }
}

customElements.define('tessary-fxl', FixedLayout)
