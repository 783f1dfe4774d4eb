/*
 * Opens a book by its id and decides between a notice and the reading view. `open` turns each
 * outcome, errors included, into an `Opening`, which `useLoaded` holds and the render reads by its
 * phase. A failure that the reading view reports later is written into the same state, so both
 * kinds end at the same notice with its retry button. The settings load beside the book, and an
 * open book still shows the spinner until they are there.
 */
import { useCallback, useEffect } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { setStatusBarStyle } from '../../platform/theme/systemTheme'
import { getThemeState, resolveTheme } from '../../platform/theme/themeStore'
import { Button } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Progress'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useLoaded } from '../../ui/useLoaded'
import { errorMessage } from '../../utils/errorMessage'
import type { ReaderTheme } from '../appearance/pageThemes'
import { type ReaderSettings, useReaderSettings } from '../appearance/useReaderSettings'
import { type OpenBook, openBook } from '../host/openBook'
import { ReadingView } from './ReadingView'
import './readerScreen.css'

interface ReaderScreenProps {
  bookId: number
  /** A sentence to show in its context, in place of the reading position. */
  focusCfi?: string
}

/**
 * `message` and `book` exist in one phase each, so the phase has to be checked before either is
 * read.
 */
type Opening =
  | { phase: 'loading' | 'missing' }
  | { phase: 'failed'; message: string }
  | { phase: 'open'; book: OpenBook }

/**
 * Stands in for the value that is undefined until the first load has settled.
 */
const LOADING: Opening = { phase: 'loading' }

/** Reads the book, its saved place and the settings, and shows the book once all of them are there. */
export function ReaderScreen({ bookId, focusCfi }: ReaderScreenProps) {
  const settings = useReaderSettings()
  const {
    value: opening = LOADING,
    setValue: setOpening,
    retry,
  } = useLoaded(
    useCallback(() => open(bookId), [bookId]),
    'reader',
  )
  // Replacing the `open` phase also unmounts the reading view, so a retry starts with a new one.
  const fail = (message: string) => setOpening({ phase: 'failed', message })
  useDeviceDisplay(settings)

  return (
    <div className="reader-screen">
      {opening.phase === 'open' && !settings.isLoading ? (
        <ReadingView book={opening.book} settings={settings} focusCfi={focusCfi} onFailure={fail} />
      ) : (
        <ReaderNotice
          theme={settings.theme}
          kind={opening.phase === 'open' ? 'loading' : opening.phase}
          message={opening.phase === 'failed' ? opening.message : undefined}
          onRetry={() => {
            // Puts the spinner in place of the failure while the book is opened again.
            setOpening(LOADING)
            retry()
          }}
        />
      )}
    </div>
  )
}

interface ReaderNoticeProps {
  theme: ReaderTheme
  kind: 'loading' | 'missing' | 'failed'
  message?: string
  onRetry: () => void
}

/** What stands in the place of a book that is not there, or not yet. */
function ReaderNotice({ theme, kind, message, onRetry }: ReaderNoticeProps) {
  const { goBack } = useBackTarget({ fallback: ROUTES.bookshelf })
  return (
    <div className="reader-root reader-notice" data-reader-theme={theme}>
      {kind === 'loading' ? (
        <Spinner />
      ) : (
        <StateMessage
          kind={kind === 'failed' ? 'error' : 'empty'}
          title={kind === 'failed' ? 'Failed to load book' : 'Book not found'}
          text={message || undefined}
        >
          {kind === 'failed' && (
            <Button small variant="primary" onClick={onRetry}>
              重试
            </Button>
          )}
          <Button small onClick={goBack}>
            返回
          </Button>
        </StateMessage>
      )}
    </div>
  )
}

async function open(bookId: number): Promise<Opening> {
  try {
    // An id of 0, below 0 or NaN fails the comparison, so `openBook` is not called and the book
    // counts as missing. A route parameter `abc` arrives here as NaN.
    const book = bookId > 0 && (await openBook(bookId))
    return book ? { phase: 'open', book } : { phase: 'missing' }
  } catch (error) {
    return { phase: 'failed', message: errorMessage(error, '') }
  }
}

/** Sets the phone's status bar and brightness for the book, and resets both on unmount. */
function useDeviceDisplay({ theme, brightness, isLoading }: ReaderSettings): void {
  useEffect(() => setStatusBarStyle(theme === 'dark' ? 'dark' : 'light'), [theme])
  // The app's theme is read at unmount, not at mount, so a change made in the meantime is
  // respected.
  useEffect(() => () => setStatusBarStyle(resolveTheme(getThemeState())), [])

  // Waits for the loaded settings, so that no provisional brightness reaches the phone. The
  // cleanup also runs between two values: going from one brightness to another resets first and
  // then sets. Failures are ignored, as the book can be read without this.
  useEffect(() => {
    if (isLoading || !nativeBridge.isNative()) return
    nativeBridge.brightness.setBrightness({ brightness }).catch(() => {})
    return () => void nativeBridge.brightness.resetBrightness().catch(() => {})
  }, [brightness, isLoading])
}
