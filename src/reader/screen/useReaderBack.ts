import { useEffect, useState } from 'react'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { markReaderExit } from '../../platform/navigation/readerExit'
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
    else goBackTo(target)
  }

  useEffect(() => {
    if (!exiting) return
    const timer = setTimeout(
      () => {
        markReaderExit()
        goBackTo(target)
      },
      prefersReducedMotion() ? 0 : READER_EXIT_DELAY_MS,
    )
    return () => clearTimeout(timer)
  }, [exiting, target])

  return { exiting, target, leave }
}
