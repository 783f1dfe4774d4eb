import { useEffectEvent, useLayoutEffect } from 'react'
import { lastFileNotifyAt } from './fileNotifyTime'
import { getCurrentPath, subscribeRoute } from './routeStore'

interface RouteChange {
  prevPath: string
  nextPath: string
  enabled: boolean
  lastExternalNotifyAt: number
  now: number
  graceMs?: number
}

/** A file from outside opens a sheet and moves to its page at once; the grace keeps that sheet open. */
export function shouldCloseOnRouteChange({
  prevPath,
  nextPath,
  enabled,
  lastExternalNotifyAt,
  now,
  graceMs = 800,
}: RouteChange): boolean {
  return enabled && prevPath !== nextPath && now - lastExternalNotifyAt >= graceMs
}

/** Closes a sheet when the user moves to another page. */
export function useCloseOnRouteChange(enabled: boolean, onClose: () => void): void {
  const change = useEffectEvent((prevPath: string, nextPath: string) => {
    const lastExternalNotifyAt = lastFileNotifyAt()
    const now = Date.now()
    if (shouldCloseOnRouteChange({ prevPath, nextPath, enabled, lastExternalNotifyAt, now })) {
      onClose()
    }
  })
  useLayoutEffect(() => {
    let path = getCurrentPath()
    return subscribeRoute(() => {
      const prevPath = path
      path = getCurrentPath()
      change(prevPath, path)
    })
  }, [])
}
