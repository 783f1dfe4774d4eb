import type { EngineBook, MaybePromise, NavigationTarget, TocItem } from './shared/book'
import { Translator } from './translator'
import * as annotations from './view/annotations'
import type { Annotation } from './view/events'
import { History, type ViewTarget } from './view/history'
import * as navigation from './view/navigation'
import { type OpenOptions, openBook } from './view/opening'
import { changeTypesetting } from './view/pageCounts'
import { initTTS } from './view/readAloud'
import type { Reading, Typesetting } from './view/reading'
import { clearSearch, type SearchItem, search, type ViewSearchOptions } from './view/search'

export type { Annotation, ViewEvents } from './view/events'
export type { ViewTarget } from './view/history'
export type { SearchHit, SearchItem } from './view/search'

export interface SectionStart {
  /** Fraction of the book at which the section begins. */
  fraction: number
  /** Id of the section; empty for the end of the book, which comes last. */
  href: string | number
  index: number
}

/**
 * Shows a book. It drives one renderer, finds places in the book, and reports where the reader is and
 * what was tapped. The state of the open book is one record; the files in `view/` each hold a topic.
 */
export class View extends HTMLElement {
  readonly history = new History()
  readonly #translator = new Translator()
  #reading?: Reading

  constructor() {
    super()
    this.attachShadow({ mode: 'open' })
    this.history.addEventListener('popstate', (event) => {
      const { state } = (event as CustomEvent<{ state: ViewTarget }>).detail
      navigation.showHistoryState(this.#current, state).catch((error) => console.error(error))
    })
  }

  get book() {
    return this.#reading?.book
  }

  get language() {
    return this.#reading?.language ?? {}
  }

  get renderer() {
    return this.#current.renderer
  }

  get isFixedLayout(): boolean {
    return this.#reading?.isFixedLayout ?? false
  }

  get lastLocation() {
    return this.#reading?.lastLocation ?? null
  }

  /** The first chapter waits for this before it is shown, so that its report has the saved total. */
  get savedPageCounts() {
    return this.#reading?.savedPageCounts
  }

  get tts() {
    return this.#reading?.tts ?? null
  }

  /** Key of the mark on the sentence being read aloud. */
  get oldValue(): string | null {
    return this.#reading?.spokenMark?.key ?? null
  }

  get mediaOverlay() {
    return this.#reading?.mediaOverlay
  }

  get #current(): Reading {
    if (!this.#reading) throw new Error('The view has no open book')
    return this.#reading
  }

  /** Displays nothing yet: `init` or a navigation does. */
  async open(book: EngineBook, options: OpenOptions = {}): Promise<void> {
    const parts = { view: this, root: this.shadowRoot!, history: this.history }
    this.#reading = await openBook({ ...parts, translator: this.#translator }, book, options)
  }

  /** Call it before the renderer gets another style. */
  changeTypesetting(typesetting: Typesetting): void {
    changeTypesetting(this.#current, typesetting)
  }

  close(): void {
    const reading = this.#reading
    if (!reading) return
    this.#reading = undefined
    reading.closed = true
    reading.searchResults = new Map()
    reading.pageCountCache?.close()
    reading.renderer.destroy()
    reading.renderer.remove()
    this.history.clear()
    this.#translator.destroy()
  }

  /** Opens the book at the saved position, or where its text begins. */
  async init(position: { lastLocation?: ViewTarget | null; showTextStart?: boolean }) {
    await navigation.restorePosition(this.#current, position)
  }

  goToTextStart(): Promise<NavigationTarget | undefined> {
    return navigation.goToTextStart(this.#current)
  }

  goTo(target: ViewTarget): Promise<NavigationTarget | undefined> {
    return navigation.goTo(this.#current, target)
  }

  goToFraction(fraction: number): Promise<void> {
    return navigation.goToFraction(this.#current, fraction)
  }

  select(target: ViewTarget): Promise<void> {
    return navigation.select(this.#current, target)
  }

  deselect(): void {
    for (const { doc } of this.#current.renderer.getContents())
      doc.getSelection()?.removeAllRanges()
  }

  async prev(distance?: number): Promise<void> {
    const { renderer } = this.#current
    if (!renderer.atStart) await renderer.prev(distance)
  }

  async next(distance?: number): Promise<void> {
    const { renderer } = this.#current
    if (!renderer.atEnd) await renderer.next(distance)
  }

  goLeft(): Promise<void> {
    return this.book?.dir === 'rtl' ? this.next() : this.prev()
  }

  goRight(): Promise<void> {
    return this.book?.dir === 'rtl' ? this.prev() : this.next()
  }

  getCFI(index: number, range?: Range | null): string {
    return navigation.getCFI(this.#current, index, range)
  }

  resolveCFI(cfi: string): NavigationTarget | null | undefined {
    return navigation.resolveCFI(this.#current, cfi)
  }

  resolveNavigation(target: ViewTarget): MaybePromise<NavigationTarget | undefined> {
    return navigation.resolveNavigation(this.#current, target)
  }

  getSectionFractions(): SectionStart[] {
    if (!this.#reading) return []
    const { book, progress } = this.#reading
    const fractions = progress?.sections.sectionFractions ?? []
    return fractions.map((fraction, index) => ({
      fraction,
      href: book.sections[index]?.id ?? '',
      index,
    }))
  }

  /** The contents entry and the print page that cover a range of a section. */
  getProgressOf(index: number, range?: Range | null) {
    const progress = this.#reading?.progress
    return {
      tocItem: progress?.toc.getProgress(index, range),
      pageItem: progress?.pageList.getProgress(index, range),
    }
  }

  getTOCItemOf(target: ViewTarget): Promise<TocItem | null | undefined> {
    return navigation.getTOCItemOf(this.#current, target)
  }

  addAnnotation(annotation: Annotation, remove = false) {
    return annotations.addAnnotation(this.#current, annotation, remove)
  }

  deleteAnnotation(annotation: Annotation) {
    return this.addAnnotation(annotation, true)
  }

  showAnnotation(annotation: Annotation): Promise<void> {
    return annotations.showAnnotation(this.#current, annotation)
  }

  search(options: ViewSearchOptions): AsyncGenerator<SearchItem> {
    return search(this.#current, options)
  }

  clearSearch(): void {
    clearSearch(this.#current)
  }

  /** Call it whenever read-aloud starts in a section; with `stop` it only takes the mark away. */
  initTTS(stop = false, doc?: Document): void {
    initTTS(this.#current, stop, doc)
  }

  startMediaOverlay(): Promise<void> | undefined {
    const { mediaOverlay, renderer, index } = this.#current
    return mediaOverlay?.start(renderer.getContents()[0]?.index ?? index)
  }

  setTranslationMode(mode: string): Promise<void> {
    return this.#translator.setTranslationMode(mode)
  }

  getTranslationMode() {
    return this.#translator.getTranslationMode()
  }

  clearTranslations(): void {
    this.#translator.clearTranslations()
  }
}

if (!customElements.get('tessary-view')) customElements.define('tessary-view', View)
