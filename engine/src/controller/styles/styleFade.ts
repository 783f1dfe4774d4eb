import { navReveal, setBodyOpacity, showAfterPaint } from '../fades'
import { shownChapters } from '../page'

/** A change of style that waits until the text has faded out. */
interface PendingChange {
  timer: ReturnType<typeof setTimeout>
  apply: (options: ApplyOptions) => void
}

interface ApplyOptions {
  /** A jump follows at once, so the change need not find the old place again. */
  beforeJump: boolean
}

let pending: PendingChange | null = null

export function isStyleFading(): boolean {
  return pending !== null
}

/** Hides the text while a change lays it out anew. A newer change takes the place of one that waits. */
export function fadeAround(
  apply: PendingChange['apply'],
  { fadeOutMs, navigates }: { fadeOutMs: number; navigates: boolean },
): void {
  if (pending) {
    clearTimeout(pending.timer)
    pending = null
    setBodyOpacity('0', 0)
  }
  if (!shownChapters().length) {
    apply({ beforeJump: false })
    return
  }
  setBodyOpacity('0', fadeOutMs)
  const timer = setTimeout(() => {
    pending = null
    apply({ beforeJump: false })
    if (navigates) navReveal()
    else void showAfterPaint()
  }, fadeOutMs)
  pending = { timer, apply }
}

/** A jump would cut the fade short: the change is applied before it and shares its fade. */
export function finishStyleFade(): void {
  if (!pending) return
  const { timer, apply } = pending
  clearTimeout(timer)
  pending = null
  setBodyOpacity('0', 0)
  apply({ beforeJump: true })
}
