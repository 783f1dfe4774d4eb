import { wait } from '../paginator/animation'
import type { ReaderQuery } from '../protocol'
import { toDataUrl } from '../shared/files/dataUrl'
import { View } from '../view'
import { openBookFile } from './bookFormats'
import { placeChaptersWithinSections, refreshToc } from './contents'
import { waitFrames } from './fades'
import { sendToHost } from './hostEvents'
import { restingOrigin, sendCurrentLocation } from './locationReports'
import { jumps } from './navigation'
import { page, shownChapters } from './page'
import { changeCodeHighlightTheme } from './styles/codeHighlighter'
import { FONT_WAIT_MS, fontsReady, isFontLate } from './styles/fonts'
import { announceTurnStyle, applyStyle, notifyStyleApplied, typesettingOf } from './styles/styling'
import { wireReading, wireView } from './viewEvents'

type OpeningOptions = Omit<ReaderQuery, 'bookUrl'>

/** About one line: fonts and pictures can change a chapter's length slightly. */
const MAX_DRIFT_PX = 32

/** Opens the page's one book at the saved position and tells the app what is in it. */
export async function open(file: File, options: OpeningOptions): Promise<void> {
  const { initialCfi: cfi } = options
  page.origin = cfi ? 'restore' : 'load'
  page.restoring = true
  try {
    announceTurnStyle()
    const view = await getView(file, options)
    if (options.importing) {
      await sendMetadata(view)
      return
    }
    page.view = view
    // The app has changed it since.
    if (page.style !== options.style) void notifyStyleApplied()
    wireReading(view)
    wireView(view)
    await showPlace(view, options)

    const { codeHighlightTheme } = page.style
    if (codeHighlightTheme && codeHighlightTheme !== 'off') {
      changeCodeHighlightTheme(codeHighlightTheme)
    }
    sendToHost('onLoadEnd')
    await refreshToc()
    sendToHost('renderAnnotations')
    sendCurrentLocation()
    placeChaptersWithinSections().catch((error) => console.error(error))
  } finally {
    page.restoring = false
    page.origin = 'user'
  }
}

/** A view with the book in it, on the page but not yet anywhere in the book. */
async function getView(file: File, { pageCountKey }: OpeningOptions): Promise<View> {
  const book = await openBookFile(file)
  const view = new View()
  document.body.append(view)
  await view.open(book, { pageCountKey, typesetting: typesettingOf(page.style) })
  return view
}

async function showPlace(view: View, options: OpeningOptions): Promise<void> {
  const { initialCfi: cfi } = options
  const isWanted = jumps.current()
  applyStyle()
  if (cfi) view.renderer.removeAttribute('animated')
  await showFirstChapter(view, cfi)
  if (!shownChapters().length) throw new Error('The book is empty')
  // Shows around pages of a fixed size.
  document.documentElement.style.backgroundColor = 'grey'
  if (cfi) {
    applyStyle()
    if ((await lateFontCame()) && isWanted()) await returnTo(view, cfi)
  }
  // The app may have sent the reader elsewhere meanwhile.
  if (isWanted()) await restoreScroll(view, options)
}

/** Any other move would cancel this one, so turns are dropped meanwhile and jumps wait for it. */
async function showFirstChapter(view: View, cfi: OpeningOptions['initialCfi']): Promise<void> {
  const shown = view.init({ lastLocation: cfi }).finally(() => {
    page.firstChapter = undefined
  })
  page.firstChapter = shown.catch(() => undefined)
  await shown
}

/** Waits for a font that has missed the first layout and now moves the lines; false without one. */
async function lateFontCame(): Promise<boolean> {
  const late = shownChapters().filter(({ doc }) => isFontLate(doc))
  if (!late.length || page.style.pageTurnStyle === 'card') return false
  const arrived = Promise.all(late.map(({ doc }) => fontsReady(page.style, doc)))
  // A page in the background gets no frames at all.
  await Promise.race([arrived.then(() => waitFrames(1)), wait(FONT_WAIT_MS)])
  return true
}

async function returnTo(view: View, cfi: string): Promise<void> {
  page.origin = 'navigation'
  await view.goTo(cfi)
  // No report follows when the place is shown already, and the user's next move would get this
  // origin.
  page.origin = restingOrigin()
}

/** Scrolled text returns to the pixel; the fraction serves where no pixels were saved. */
async function restoreScroll(view: View, options: OpeningOptions): Promise<void> {
  const { renderer } = view
  const { initialScrollTop, initialFraction } = options
  if (!renderer.scrolled) return
  if (Number.isFinite(initialScrollTop)) renderer.setScrollPosition?.(openingOffset(view, options))
  else if (Number.isFinite(initialFraction)) await renderer.scrollToAnchor?.(initialFraction)
}

/**
 * The saved offset holds only for the layout it was saved in. Another font size or window width shows
 * in the chapter's length, and then the view stays where the CFI has put it.
 */
function openingOffset({ lastLocation }: View, options: OpeningOptions): number {
  const saved = options.initialScrollTop!
  const { scrollTop, chapterFraction } = lastLocation ?? {}
  if (!scrollTop || !chapterFraction || !options.initialFraction) return saved
  const chapterLength = scrollTop / chapterFraction
  const drift = Math.abs(options.initialFraction * chapterLength - saved)
  return drift > MAX_DRIFT_PX ? scrollTop : saved
}

async function sendMetadata({ book }: View): Promise<void> {
  const cover = await book?.getCover?.()
  sendToHost('onMetadata', { ...book?.metadata, cover: cover ? await toDataUrl(cover) : null })
}
