/*
 * Maps the state of the reading screen onto two sets of controls. ReaderChrome is drawn in both
 * modes because it also holds the panels; in the classic mode its bars are left out, and
 * ClassicBottomBar joins it once the reader is ready. The same chrome.shown flag means raised bars
 * in one mode and the menu row in the other, so one pair of show and hide calls serves both.
 */
import { formatCount } from '../../utils/text/formatCount'
import type { ReaderSettings } from '../appearance/useReaderSettings'
import type { OpenBook } from '../host/openBook'
import type { Reader } from '../host/useReader'
import type { Listening } from '../listen/useListening'
import type { Bookmarks } from '../marks/useBookmarks'
import { ClassicBottomBar } from './ClassicBottomBar'
import { ReaderChrome } from './ReaderChrome'
import type { ChromeState } from './useChromeState'

interface ReaderControlsProps {
  chrome: ChromeState
  book: OpenBook
  reader: Reader
  chapterTitle: string
  settings: ReaderSettings
  bookmarks: Bookmarks
  listening: Listening
  isClassic: boolean
  lookupOpen: boolean
  onBack: () => void
}

/** The bars and panels of the reading screen, and the row of keys in the classic mode. */
export function ReaderControls({ chrome, book, reader, listening, ...props }: ReaderControlsProps) {
  const { bridge, progress } = reader
  // Both bars get the same panel state, so a menu key in the classic row opens the sheet that
  // ReaderChrome draws.
  const shared = {
    currentPage: progress.currentPage,
    totalPages: progress.totalPages,
    bottomPanel: chrome.panel,
    onBottomPanelChange: chrome.setPanel,
    bookmarks: props.bookmarks,
    ttsState: listening.state,
    ttsLoginRequired: listening.loginRequired,
    onTtsPress: listening.press,
  }
  // A missing article and a count of 0 both leave the subline out.
  const wordCount = book.article?.wordCount
  return (
    <>
      <ReaderChrome
        {...shared}
        percentage={progress.percentage}
        visible={chrome.shown && !props.isClassic}
        onToggle={chrome.shown ? chrome.hide : chrome.show}
        panelOpen={props.lookupOpen}
        hideLauncher={props.isClassic}
        profile={book.kind}
        bookTitle={book.meta.title}
        bookSubline={wordCount ? `全文 ${formatCount(wordCount)} 词` : undefined}
        chapterTitle={props.chapterTitle}
        onBack={props.onBack}
        toc={reader.toc}
        currentChapterHref={progress.chapterHref}
        commands={bridge}
        settings={props.settings}
      />
      {props.isClassic && reader.state === 'ready' && (
        <ClassicBottomBar
          {...shared}
          menuMode={chrome.shown}
          hidden={props.lookupOpen}
          onPrev={() => bridge.prevPage()}
          onNext={() => bridge.nextPage()}
          onOpenControls={chrome.show}
          onExitMenu={chrome.hide}
          onLeaveBook={props.onBack}
        />
      )}
    </>
  )
}
