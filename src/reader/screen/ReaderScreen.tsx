import { useEffect, useState } from 'react'
import { type OpenBook, openBook } from '../host/openBook'
import { useReaderSettings } from '../look/useReaderSettings'
import { ReaderNotice } from './ReaderNotice'
import { ReadingView } from './ReadingView'
import { useDeviceLook } from './useDeviceLook'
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

/** Reads the book, its saved place and the settings, and shows the book once all of them are there. */
export function ReaderScreen({ bookId, focusCfi }: ReaderScreenProps) {
  const settings = useReaderSettings()
  const [opening, setOpening] = useState<Opening>({ phase: bookId > 0 ? 'loading' : 'missing' })
  const fail = (message: string) => setOpening({ phase: 'failed', message })
  useDeviceLook(settings)

  useEffect(() => {
    if (!(bookId > 0)) return
    let isCurrent = true
    openBook(bookId).then(
      (book) => isCurrent && setOpening(book ? { phase: 'open', book } : { phase: 'missing' }),
      (error) => isCurrent && setOpening({ phase: 'failed', message: error?.message ?? '' }),
    )
    return () => {
      isCurrent = false
    }
  }, [bookId])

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
