import type { SectionProgress, TOCProgress } from '../progress'
import type { EngineBook, MediaOverlayPlayer } from '../shared/book'
import type { AnnotationLayer, Renderer, RendererContent, ViewLocation } from '../shared/renderer'
import type { Translator } from '../translator'
import type { TTS } from '../tts'
import type { Annotation } from './events'
import type { History } from './history'
import type { LanguageInfo } from './language'
import type { PageNumbers } from './pageNumbers'

/** Everything that a view knows of its open book; each topic of the view works on this record. */
export interface Reading {
  /** The view element, from which the events go out. */
  view: EventTarget
  book: EngineBook
  language: LanguageInfo
  renderer: Renderer
  isFixedLayout: boolean
  history: History
  translator: Translator
  /** Absent for a book that cannot say where its contents entries lead. */
  progress?: BookProgressTables
  pageNumbers: PageNumbers
  pageCountCache?: IDBDatabase
  pageCountKey?: string
  typesetting: Typesetting
  /** The page counts of other layouts that this opening knows of. */
  otherCounts: LayoutCounts[]
  /** The layout that the counts in `pageNumbers` belong to. */
  countedLayout?: PageLayout
  /** Resolves when the counts of an earlier opening are in `pageNumbers`, or have taken too long. */
  savedPageCounts?: Promise<unknown>
  /** Section of the last position report. */
  index: number
  lastLocation: ViewLocation | null
  /** The content of the last `relocate` event, so that repeats are not sent. */
  lastReport?: { cfi: string; page: number; scrollTop?: number; bookTotal: number }
  /** Search annotations by section; a search of one section starts with its own list. */
  searchResults: Map<number | undefined, Annotation[]>
  /** The documents that answer taps already. */
  wiredDocuments: WeakSet<Document>
  tts: TTS | null
  /** The mark on the sentence being read aloud, and the layer it was drawn on. */
  spokenMark?: { key: string; layer: AnnotationLayer }
  mediaOverlay?: MediaOverlayPlayer
  /** Set when the view has closed the book, for work still under way. */
  closed: boolean
}

/** What decides how many pages a section has. */
export interface PageLayout {
  /** Names the typesetting and the width of the page. */
  name: string
  height: number
}

export interface LayoutCounts extends Pick<PageNumbers, 'total' | 'visited'> {
  layout: PageLayout
}

/** How the text is set, as far as it decides how much of it fills a page. */
export interface Typesetting {
  /** In em of the page. */
  typeSize: number
  /** Names everything else. */
  details: string
}

export interface BookProgressTables {
  sections: SectionProgress
  toc: TOCProgress
  pageList: TOCProgress
}

export type AnnotatedContent = RendererContent & { overlayer: AnnotationLayer }

/** The section with this index, if it is on screen and can carry marks. */
export function annotatedContent(
  { renderer }: Reading,
  index: number,
): AnnotatedContent | undefined {
  return renderer
    .getContents()
    .find(
      (content): content is AnnotatedContent =>
        content.index === index && content.overlayer !== undefined,
    )
}
