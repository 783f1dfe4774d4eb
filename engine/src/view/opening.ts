/*
 * Sets up the shared `Reading` record for a book together with the renderer that displays it.
 * `openBook` gathers the contents tables, has a custom element chosen by the book's layout, and
 * builds the record around both. From then on control comes back through renderer events, whose
 * handlers all get this same record. The two bare imports run for their side effects alone.
 */
import '../fixed-layout'
import '../paginator'
import { SectionProgress, TOCProgress } from '../progress'
import type { EngineBook, TocItem } from '../shared/book'
import type { Renderer, RendererEvents } from '../shared/renderer'
import type { Translator } from '../translator'
import { createLayer } from './annotations'
import { onLoad, onPreviewLoad } from './documents'
import type { History } from './history'
import { languageInfo } from './language'
import { followNarration } from './mediaOverlay'
import { refinePageNumbers } from './pageCounts'
import { page } from './pageGlobals'
import { countFixedPages } from './pageNumbers'
import type { BookProgressTables, Reading, Typesetting } from './reading'
import { onRelocate } from './relocation'
import { wireMargins } from './taps'

const BYTES_PER_LOCATION = 1500
const BYTES_PER_TIME_UNIT = 1600

export interface OpenOptions {
  /** False for a window on the book that is too small to tell anything about its pages. */
  countPages?: boolean
  /**
   * Names the book in the page-count cache ahead of its identifier and title; an empty key falls
   * back to those.
   */
  pageCountKey?: string
  typesetting?: Typesetting
}

/** What the view has before any book. */
interface ViewParts {
  view: HTMLElement
  root: ShadowRoot
  history: History
  translator: Translator
}

/** Prepares everything for reading a book; nothing is displayed before the first navigation. */
export async function openBook(
  { view, root, history, translator }: ViewParts,
  book: EngineBook,
  { countPages = true, pageCountKey, typesetting = { typeSize: 1, details: '' } }: OpenOptions,
): Promise<Reading> {
  // Awaited before anything is built, so a failure here rejects with nothing added to the root.
  const progress = await progressTables(book)
  const renderer = createRenderer(book)
  const reading: Reading = {
    view,
    book,
    pageCountKey,
    typesetting,
    otherCounts: [],
    language: languageInfo(book.metadata?.language),
    renderer,
    isFixedLayout: isFixedLayout(book),
    history,
    translator,
    progress,
    pageNumbers: {
      total: null,
      visited: new Map(),
      estimate: isFixedLayout(book) ? countFixedPages(book.sections) : undefined,
    },
    index: 0,
    lastLocation: null,
    searchResults: new Map(),
    wiredDocuments: new WeakSet(),
    tts: null,
    closed: false,
  }
  // Listening starts before `open`, or events sent while the book opens would be lost.
  listen(reading)
  renderer.open(book)
  root.append(renderer)
  // Must not be awaited: it waits for the first `relocate`, which follows a navigation the caller
  // can make only after this returns. Fixed layout already has its count, one page per linear
  // section.
  if (countPages && !reading.isFixedLayout) void refinePageNumbers(reading)
  if (book.sections.some(({ mediaOverlay }) => mediaOverlay)) followNarration(reading)
  return reading
}

function listen(reading: Reading): void {
  const on = <K extends keyof RendererEvents>(
    type: K,
    answer: (detail: RendererEvents[K]) => void,
  ) => {
    reading.renderer.addEventListener(type, (event) =>
      answer((event as CustomEvent<RendererEvents[K]>).detail),
    )
  }
  on('load', (detail) => onLoad(reading, detail))
  on('preview-load', (detail) => onPreviewLoad(reading, detail))
  on('relocate', (detail) => onRelocate(reading, detail))
  // A listener cannot return a value, so the new layer goes back through the event's own `attach`.
  on('create-overlayer', (detail) => detail.attach(createLayer(reading, detail)))
  wireMargins(reading)
}

async function progressTables(book: EngineBook): Promise<BookProgressTables | undefined> {
  const { sections, splitTOCHref, getTOCFragment } = book
  if (!splitTOCHref || !getTOCFragment) return undefined
  // A missing list still gives an initialised, empty table.
  const table = async (toc: TocItem[] | null | undefined) => {
    const progress = new TOCProgress()
    await progress.init({
      toc: toc ?? [],
      ids: sections.map(({ id }) => id),
      // `call` restores the `this` that destructuring took from the book's methods.
      splitHref: (href) => splitTOCHref.call(book, href),
      getFragment: (doc, fragment) => getTOCFragment.call(book, doc, fragment),
    })
    return progress
  }
  return {
    sections: new SectionProgress(sections, BYTES_PER_LOCATION, BYTES_PER_TIME_UNIT),
    toc: await table(book.toc),
    pageList: await table(book.pageList),
  }
}

function isFixedLayout({ rendition }: EngineBook): boolean {
  // A book without rendition data counts as reflowable.
  return rendition?.layout === 'pre-paginated'
}

function createRenderer(book: EngineBook): Renderer {
  let renderer: Renderer
  if (isFixedLayout(book)) {
    renderer = document.createElement('tessary-fxl') as Renderer
  } else {
    renderer = document.createElement('tessary-paginator') as Renderer
    // Card mode wins when both flags are set.
    if (page._nuvikCardMode) renderer.setAttribute('card-gesture-active', '')
    else if (page._nuvikClassicMode) renderer.setAttribute('no-swipe', '')
  }
  // Lets styles from outside the view's shadow root reach these parts of the renderer.
  renderer.setAttribute('exportparts', 'head,foot,filter')
  return renderer
}
