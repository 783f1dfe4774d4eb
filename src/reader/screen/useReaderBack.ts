import { useEffect, useState } from 'react'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { closeTopOverlay } from '../../platform/navigation/overlayEvent'
import { markReaderExit } from '../../platform/navigation/readerExit'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { prefersReducedMotion } from '../../utils/mediaPreferences'

interface ReaderBackOptions {
  /** Only a book that shows leaves with an animation. */
  isReady: boolean
  /** Each returns whether it had something to close. */
  closeControls: () => boolean
  closeSelection: () => boolean
}

const READER_EXIT_DELAY_MS = 260

/** The way out: the back button closes one thing after another, the bar's arrow only the selection. */
export function useReaderBack({ isReady, closeControls, closeSelection }: ReaderBackOptions) {
  const [exiting, setExiting] = useState(false)
  const target =
    useBackTarget({
      fallback: ROUTES.bookshelf,
      onBack() {
        // Overlays are asked first: one that took the press later would leave the book invisible.
        if (!exiting && !closeTopOverlay() && !closeControls()) leave()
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
