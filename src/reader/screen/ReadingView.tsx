/*
 * Joins an open book's page with the selection, lookup, bookmarks, listening and controls around
 * it. Commands go to the page through the reader's bridge, and its events come back through the
 * four listener sets given to `ReaderEngine`. The selection's phase is the state that most
 * concerns share: it decides what the back action closes, when listening is told of a lookup, when
 * the book takes the focus and what a click on the page does. The hooks build on each other's
 * results, so their order follows from what each needs.
 */
import { type CSSProperties, useEffect, useEffectEvent, useState } from 'react'
import type { EpubBookmark } from '../../db/database'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { READER_PAGE_THEMES } from '../appearance/pageThemes'
import { effectiveReadingMode, readerStyleFromSettings } from '../appearance/readerStyle'
import type { ReaderSettings } from '../appearance/useReaderSettings'
import { useSafeArea } from '../appearance/useSafeArea'
import { ReaderControls } from '../chrome/ReaderControls'
import { SegmentCompleteToast } from '../chrome/SegmentCompleteToast'
import { useChromeState } from '../chrome/useChromeState'
import type { OpenBook } from '../host/openBook'
import type { ReaderBridgeCallbacks } from '../host/pageEvents'
import { ReaderEngine } from '../host/ReaderEngine'
import { tocLabelForHref } from '../host/toc'
import { useReader } from '../host/useReader'
import { ListenControls } from '../listen/ListenControls'
import { useListening } from '../listen/useListening'
import { ReaderLookup } from '../lookup/ReaderLookup'
import { SelectionActions } from '../lookup/SelectionActions'
import { useReturnJump } from '../lookup/useReturnJump'
import { useSelection } from '../lookup/useSelection'
import { useBookmarks } from '../marks/useBookmarks'
import { usePageMarks } from '../marks/usePageMarks'
import { lookUpAhead } from '../panel/useDictionaryMeaning'
import { BackToContextBanner, BookmarkRibbon, ReturnButton, WebDimmer } from './pageOverlays'
import { useFocusOnBook } from './readerFocus'
import { useReaderToast } from './readerToast'
import { useAppliedStyle } from './useAppliedStyle'
import { useReaderBack } from './useReaderBack'

interface ReadingViewProps {
  book: OpenBook
  settings: ReaderSettings
  focusCfi?: string
  /** The page could not open the book. */
  onFailure: (message: string) => void
}

/**
 * One array for all renders: a literal in its place would be a new reference each time and look
 * like a change to any hook that compares it.
 */
const NO_RIBBONS: EpubBookmark[] = []

/** An open book with everything that lies over it. Each concern is a hook; this only joins them. */
export function ReadingView({ book, settings, focusCfi, onFailure }: ReadingViewProps) {
  const { id: bookId, articleDateKey } = book.meta
  // The second argument is false on a visit to a single sentence, which is not the user's reading
  // position.
  const reader = useReader(book, !focusCfi)
  const { bridge: commands, progress } = reader
  const isReady = reader.state === 'ready'
  // State and not a ref, because the marks, the lookup and the selection actions need another
  // render once the engine hands over its frame.
  const [frame, setFrame] = useState<HTMLIFrameElement | null>(null)
  const [isRevealed, setRevealed] = useState(false)
  const showToast = useReaderToast()
  const safeArea = useSafeArea()
  // This is the layout that the settings ask for. `applied` hears from the page through
  // `onStyleApplied`, and what has to match the drawn page, such as the background and the marks,
  // takes its theme and layout from there.
  const layout = effectiveReadingMode(book.kind, settings.readingMode)
  const applied = useAppliedStyle({ theme: settings.theme, layout })
  const chrome = useChromeState(layout === 'classic')

  // Opening a selection hides the controls, and a jump to an example below closes the selection,
  // so these layers give way to each other.
  const selecting = useSelection({
    commands,
    tapLookupEnabled: settings.tapLookupEnabled,
    onOpen: chrome.hide,
  })
  const { selection } = selecting
  const { phase } = selection
  const returnJump = useReturnJump({
    commands,
    locationCfi: progress.cfi,
    showToast,
    onJump: selecting.close,
  })
  const chapterTitle = tocLabelForHref(reader.toc, progress.chapterHref)
  // Until the page has reported, the progress is the saved one, which names no chapter.
  const location = { ...progress, chapterTitle, cfi: isReady ? progress.cfi : '' }
  const bookmarks = useBookmarks(bookId, location, commands, showToast)
  // A ribbon would stick out under the top bar, which shows the mark as well.
  const hidesRibbons = chrome.shown && layout !== 'classic'
  const markCallbacks = usePageMarks({
    book,
    reader,
    frame,
    settings,
    layout: applied.layout,
    ribbons: hidesRibbons ? NO_RIBBONS : bookmarks.bookmarks,
  })
  // Phase `none` still counts as an open lookup while `isChanging` is set, so the gap between two
  // selections does not look like a closed one. With `none` and no change under way, `lookupOpen`
  // is false.
  const listening = useListening({
    bookId,
    bookTitle: book.meta.title,
    commands,
    ready: isReady,
    lookupOpen:
      phase === 'lookup' || phase === 'dragged' || (phase === 'none' && !!selection.isChanging),
  })
  const back = useReaderBack({
    isReady,
    // Tells whether there was a selection to close. `phase` belongs to this render, so the result
    // still describes the state before `close` ran.
    closeSelection() {
      if (phase !== 'none') selecting.close()
      return phase !== 'none'
    },
  })

  // The book takes the focus only when the page is ready and revealed and neither a selection nor
  // the controls are open.
  useFocusOnBook(isReady && isRevealed && phase === 'none' && !chrome.shown, commands.focusPage)

  // `ReaderScreen` passes a new function on each render. As an effect event it stays out of the
  // dependencies, so one error is reported once and not again after every render.
  const fail = useEffectEvent(onFailure)
  useEffect(() => {
    if (reader.error !== undefined) fail(reader.error)
  }, [reader.error])

  // The view's own share of the page's events. `lookUpAhead` runs at the tap, before the word is
  // selected, so that `useDictionaryMeaning` can find the answer waiting when it asks for the same
  // word.
  const ownCallbacks: ReaderBridgeCallbacks = {
    onStyleApplied: applied.onStyleApplied,
    onRelocated: returnJump.onRelocated,
    onWordTap: lookUpAhead,
    onTtsSentence: listening.loop.onSentence,
    onTtsSentenceList: listening.loop.onSentenceList,
    onTtsPrepare: listening.loop.onTtsPrepare,
    // Does nothing for a book without an article date.
    onArticleEnd: () =>
      articleDateKey && navigateTo(`${ROUTES.shortsJudge}?date=${articleDateKey}`),
  }
  // A sentence to show goes before the saved place; with neither, the engine gets an empty place.
  const opening = focusCfi ? { cfi: focusCfi } : (book.savedProgress ?? {})
  // Needs the layout that the page really has, not the one asked for. In a scrolled book with the
  // controls shown, `hidesRibbons` is true and the ribbon stays away.
  const showsRibbon =
    book.kind === 'book' && applied.layout === 'scrolled' && phase !== 'lookup' && !hidesRibbons

  // The page is inert while a panel of the controls is open, so neither clicks nor the focus reach
  // the book behind it. The selection actions wait for the frame, while the lookup is mounted from
  // the start and has to cope with null.
  return (
    <div
      className="reader-root"
      data-reader-theme={settings.theme}
      data-article-date={articleDateKey ?? ''}
      data-reader-fraction={progress.fraction ?? ''}
      data-exiting={back.exiting ? '' : undefined}
      style={{ '--reader-applied-bg': READER_PAGE_THEMES[applied.theme].bg } as CSSProperties}
    >
      <main className="reader-page" data-layout={applied.layout} inert={chrome.panel !== null}>
        <ReaderEngine
          book={book}
          place={opening}
          style={readerStyleFromSettings(settings, safeArea.top, safeArea.bottom, book.kind)}
          bridge={commands}
          listeners={[reader.bridgeCallbacks, selecting.callbacks, markCallbacks, ownCallbacks]}
          isRevealed={isRevealed}
          onFrame={setFrame}
          onReveal={() => setRevealed(true)}
        />
      </main>
      <WebDimmer brightness={settings.brightness} />
      {focusCfi && <BackToContextBanner backTarget={back.target} />}
      <ReaderLookup
        book={book.meta}
        control={selecting}
        settings={settings}
        commands={commands}
        frame={frame}
        locationCfi={progress.cfi}
        showToast={showToast}
        onJumpToExample={returnJump.jumpToExample}
      />
      {frame && (
        <SelectionActions
          bookId={bookId}
          control={selecting}
          settings={settings}
          commands={commands}
          frame={frame}
        />
      )}
      {returnJump.jump && (
        <ReturnButton
          isCompact={returnJump.jump.isCompact}
          isHidden={chrome.shown}
          onClick={returnJump.goBack}
        />
      )}
      {isReady && showsRibbon && bookmarks.hasBookmarkInView && <BookmarkRibbon />}
      <SegmentCompleteToast />
      <ReaderControls
        // A click beside what a selection has opened only closes that.
        chrome={{ ...chrome, show: phase === 'none' ? chrome.show : selecting.close }}
        book={book}
        reader={reader}
        chapterTitle={chapterTitle}
        settings={settings}
        bookmarks={bookmarks}
        listening={listening}
        isClassic={layout === 'classic'}
        lookupOpen={phase === 'lookup'}
        onBack={back.leave}
      />
      <ListenControls listening={listening} chapterTitle={chapterTitle} theme={settings.theme} />
    </div>
  )
}
