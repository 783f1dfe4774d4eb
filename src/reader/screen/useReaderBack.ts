import { useEffect, useState } from 'react'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { markReaderExit } from '../../platform/navigation/readerExit'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { prefersReducedMotion } from '../../utils/mediaPreferences'

interface ReaderBackOptions {
  /** Only a book that shows leaves with an animation. */
  isReady: boolean
  /** Returns whether there was a selection. */
  closeSelection: () => boolean
}

const READER_EXIT_DELAY_MS = 260

/** The way out, for the back button and the bar's arrow; the first step only closes a selection. */
export function useReaderBack({ isReady, closeSelection }: ReaderBackOptions) {
  const [exiting, setExiting] = useState(false)
  const target =
    useBackTarget({
      fallback: ROUTES.bookshelf,
      onBack() {
        leave()
        return true
      },
    }).target ?? ROUTES.bookshelf

  function leave(): void {
    if (exiting || closeSelection()) return
    if (isReady) setExiting(true)
    else navigateTo(target, { replace: true })
  }

  useEffect(() => {
    if (!exiting) return
    const timer = setTimeout(
      () => {
        markReaderExit()
        navigateTo(target, { replace: true })
      },
      prefersReducedMotion() ? 0 : READER_EXIT_DELAY_MS,
    )
    return () => clearTimeout(timer)
  }, [exiting, target])

  return { exiting, target, leave }
}
