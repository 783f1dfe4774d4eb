import { useEffect, useState } from 'react'
import { useLocation, useParams } from 'react-router-dom'
import { ensureDictReady } from '../../dictionary/dictionaryClient'
import { nativeBridge } from '../../platform/nativeBridge'
import { sleep, withTimeout } from '../../utils/async'
import { applyReaderFullscreen, loadReaderFullscreen } from '../appearance/readerFullscreen'
import { loadBookData } from '../host/openBook'
import { ReaderScreen } from './ReaderScreen'

const READER_FIRST_RENDER_MAX_MS = 600
const READER_RESIZE_SETTLE_MS = 250

/** The route of an open book. On a phone the screen waits for the system bars, which change its size. */
export function ReaderRoute() {
  const bookId = Number(useParams().bookId)
  const focusCfi: string | undefined = useLocation().state?.focusCfi || undefined
  const [hasSettled, setSettled] = useState(!nativeBridge.isNative())

  useEffect(() => {
    // The screen reads the book itself, and shows a failure.
    if (bookId > 0) loadBookData(bookId).catch(() => {})
  }, [bookId])

  useEffect(() => {
    void ensureDictReady()
    if (!nativeBridge.isNative()) return
    const mounted = new AbortController()
    const bars = settleSystemBars(mounted.signal)
    withTimeout(bars, READER_FIRST_RENDER_MAX_MS, () => {}).then(() => setSettled(true))
    return () => {
      mounted.abort()
      void applyReaderFullscreen(false, false)
    }
  }, [])

  // Nothing of one book or visit may reach the next, so each gets a screen of its own.
  return (
    hasSettled && <ReaderScreen key={`${bookId} ${focusCfi}`} bookId={bookId} focusCfi={focusCfi} />
  )
}

async function settleSystemBars(signal: AbortSignal): Promise<void> {
  const isFullscreen = await loadReaderFullscreen().catch(() => false)
  if (signal.aborted) return
  await applyReaderFullscreen(isFullscreen)
  if (!isFullscreen) return
  const resized = new Promise((resolve) => {
    window.addEventListener('resize', resolve, { once: true, signal })
    window.visualViewport?.addEventListener('resize', resolve, { once: true, signal })
  })
  await Promise.race([resized, sleep(READER_RESIZE_SETTLE_MS)])
}
