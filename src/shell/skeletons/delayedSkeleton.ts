import { useEffect, useRef, useState } from 'react'

interface SkeletonTiming {
  /** A load shorter than this shows no skeleton at all. */
  delayMs?: number
  /** A skeleton once shown stays at least this long, so that it never flickers. */
  minVisibleMs?: number
}

/** Whether a skeleton is to be shown now. Once the content has been ready, it never comes back. */
export function useDelayedSkeleton(
  ready: boolean,
  { delayMs = 180, minVisibleMs = 320 }: SkeletonTiming = {},
): boolean {
  const [shown, setShown] = useState(false)
  const shownAt = useRef(0)
  const wasReady = useRef(false)

  useEffect(() => {
    if (ready) wasReady.current = true
    if (ready || shown || wasReady.current) return
    const timer = setTimeout(() => {
      shownAt.current = Date.now()
      setShown(true)
    }, delayMs)
    return () => clearTimeout(timer)
  }, [ready, shown, delayMs])

  useEffect(() => {
    if (!ready || !shown) return
    const left = minVisibleMs - (Date.now() - shownAt.current)
    const timer = setTimeout(() => setShown(false), Math.max(0, left))
    return () => clearTimeout(timer)
  }, [ready, shown, minVisibleMs])

  return shown
}
