import { useEffect, useRef, useState } from 'react'

interface IndicatorTiming {
  /** Work shorter than this shows no indicator at all. */
  delayMs?: number
  /** An indicator once shown stays at least this long, so that it never flickers. */
  minVisibleMs?: number
}

/** Whether a skeleton is to be shown now. Once the content has been ready, it never comes back. */
export function useDelayedSkeleton(ready: boolean, timing?: IndicatorTiming): boolean {
  return useDelayedIndicator(!ready, 'never', timing)
}

/**
 * Whether a spinner is to be shown now. Work that starts again later shows it at once,
 * unless `alwaysDelay` is set.
 */
export function useDelayedSpinner(
  busy: boolean,
  timing?: IndicatorTiming & { alwaysDelay?: boolean },
): boolean {
  return useDelayedIndicator(busy, timing?.alwaysDelay ? 'delayed' : 'at once', timing)
}

function useDelayedIndicator(
  busy: boolean,
  returns: 'never' | 'at once' | 'delayed',
  { delayMs = 180, minVisibleMs = 320 }: IndicatorTiming = {},
): boolean {
  const [shown, setShown] = useState(false)
  const shownAt = useRef(0)
  const wasIdle = useRef(false)

  useEffect(() => {
    if (!busy) wasIdle.current = true
    if (!busy || shown || (wasIdle.current && returns === 'never')) return
    const show = () => {
      shownAt.current = Date.now()
      setShown(true)
    }
    const timer = setTimeout(show, wasIdle.current && returns === 'at once' ? 0 : delayMs)
    return () => clearTimeout(timer)
  }, [busy, shown, returns, delayMs])

  useEffect(() => {
    if (busy || !shown) return
    const left = minVisibleMs - (Date.now() - shownAt.current)
    const timer = setTimeout(() => setShown(false), Math.max(0, left))
    return () => clearTimeout(timer)
  }, [busy, shown, minVisibleMs])

  // Without a least time it goes with the very render that has the content, which may take the focus.
  return shown && (busy || minVisibleMs > 0)
}
