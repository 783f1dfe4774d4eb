import type { NavigationOrigin, ReaderStyle, ReadingRules } from '../protocol'
import type { RendererContent, SectionDocument } from '../shared/renderer'
import type { View } from '../view'

/** What the parts of the page controller share. A page opens one book and lives as long as it does. */
interface ReaderPage {
  /** Missing until the book is there. Commands can come earlier and then do nothing. */
  view?: View
  /** The view of the note that is open over the page. */
  note?: View
  /** Set while the first chapter loads; resolves when that has succeeded or failed. */
  firstChapter?: Promise<void>
  /** The chapter that counts as the one being read. */
  chapter?: SectionDocument
  /** The style that the app has set last; the page applies it after a running fade. */
  style: Partial<ReaderStyle>
  readingRules: ReadingRules
  /** Sent with the next location report to tell why the user is there; each report resets it. */
  origin: NavigationOrigin
  /** The saved position is being restored, so no move counts as the user's. */
  restoring: boolean
  /** Page turns that a key or the app has asked for and that have not ended. */
  runningTurns: number
  /** The app shows its lookup card: every tap only dismisses it. */
  cardVisible: boolean
  /**
   * The app answers a tap on a word with its lookup card. Only one that says so takes the underline of
   * the word away again.
   */
  looksUpTaps: boolean
}

export const page: ReaderPage = {
  style: {},
  readingRules: {},
  origin: 'load',
  restoring: false,
  runningTurns: 0,
  cardVisible: false,
  looksUpTaps: false,
}

/** Everything that shows text of the book: its own view, and that of an open note. */
export function openViews(): View[] {
  return [page.view, page.note].filter((view) => view !== undefined)
}

/** The chapters on screen, and behind them that of an open note. */
export function openChapters(): RendererContent[] {
  return openViews().flatMap((view) => view.renderer.getContents())
}

/** The chapters on screen, the current one first; none before the book is open. */
export function shownChapters(): RendererContent[] {
  return page.view?.renderer.getContents() ?? []
}
