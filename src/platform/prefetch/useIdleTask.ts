import { useEffect, useEffectEvent } from 'react'

interface IdleTask {
  enabled: boolean
  delayMs?: number
  /** The browser may find no idle moment for this long. */
  idleTimeoutMs?: number
  /** Handles its own failures. */
  run: () => void
}

/** Where the browser has no idle callbacks. */
const FALLBACK_DELAY_MS = 250

/** Runs background work once, a while after a screen has settled and only while it is in view. */
export function useIdleTask({
  enabled,
  delayMs = 2000,
  idleTimeoutMs = 1500,
  run,
}: IdleTask): void {
  const runLatest = useEffectEvent(run)
  useEffect(() => {
    if (!enabled) return
    let cancelIdle = () => {}
    const timer = setTimeout(() => {
      if (document.visibilityState === 'visible') {
        cancelIdle = whenIdle(() => runLatest(), idleTimeoutMs)
      }
    }, delayMs)
    return () => {
      clearTimeout(timer)
      cancelIdle()
    }
  }, [enabled, delayMs, idleTimeoutMs])
}

/** Runs `run` in the browser's next idle moment; returns what cancels it. */
export function whenIdle(run: () => void, timeout: number): () => void {
  if (typeof requestIdleCallback !== 'function') {
    const timer = setTimeout(run, FALLBACK_DELAY_MS)
    return () => clearTimeout(timer)
  }
  const request = requestIdleCallback(run, { timeout })
  return () => cancelIdleCallback(request)
}
