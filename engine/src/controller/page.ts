import type { NavigationOrigin, ReaderStyle, ReadingRules } from '../protocol'
import type { RendererContent, SectionDocument } from '../shared/renderer'
import type { View } from '../view'

/** What the parts of the page controller share. A page opens one book and lives as long as it does. */
interface ReaderPage {
  /** Missing until the book is there. Commands can come earlier and then do nothing. */
  view?: View
  /** Set while the first chapter loads; resolves when that has ended, well or not. */
  firstChapter?: Promise<void>
  /** The chapter that counts as the one being read. */
  chapter?: SectionDocument
  /** What the app wants; parts of it can still wait for a fade to end. */
  style: Partial<ReaderStyle>
  readingRules: ReadingRules
  /** Tells with the next location report why the reader is there; each report uses it up. */
  origin: NavigationOrigin
  /** The saved position is being restored, so nothing that moves is the reader's doing. */
  restoring: boolean
  /** The app shows its lookup card: every tap only dismisses it. */
  cardVisible: boolean
}

export const page: ReaderPage = {
  style: {},
  readingRules: {},
  origin: 'load',
  restoring: false,
  cardVisible: false,
}

/** The chapters on screen, the current one first; none before the book is open. */
export function shownChapters(): RendererContent[] {
  return page.view?.renderer.getContents() ?? []
}
