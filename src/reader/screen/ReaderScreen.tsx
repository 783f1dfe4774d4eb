import { useCallback } from 'react'
import { useLoaded } from '../../ui/useLoaded'
import { errorMessage } from '../../utils/errorMessage'
import { useReaderSettings } from '../appearance/useReaderSettings'
import { type OpenBook, openBook } from '../host/openBook'
import { ReaderNotice } from './ReaderNotice'
import { ReadingView } from './ReadingView'
import { useDeviceDisplay } from './useDeviceDisplay'
import './readerScreen.css'

interface ReaderScreenProps {
  bookId: number
  /** A sentence to show in its context, in place of the reading position. */
  focusCfi?: string
}

type Opening =
  | { phase: 'loading' | 'missing' }
  | { phase: 'failed'; message: string }
  | { phase: 'open'; book: OpenBook }

const LOADING: Opening = { phase: 'loading' }

/** Reads the book, its saved place and the settings, and shows the book once all of them are there. */
export function ReaderScreen({ bookId, focusCfi }: ReaderScreenProps) {
  const settings = useReaderSettings()
  const { value: opening = LOADING, setValue: setOpening } = useLoaded(
    useCallback(() => open(bookId), [bookId]),
    'reader',
  )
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
        />
      )}
    </div>
  )
}

async function open(bookId: number): Promise<Opening> {
  try {
    const book = bookId > 0 && (await openBook(bookId))
    return book ? { phase: 'open', book } : { phase: 'missing' }
  } catch (error) {
    return { phase: 'failed', message: errorMessage(error, '') }
  }
}
