import { useEffect, useEffectEvent, useMemo } from 'react'
import { useLocation } from 'react-router-dom'
import { createEmitter } from '../../utils/store'
import { type ListenerHandle, nativeBridge } from '../nativeBridge'
import { resolveBackTarget } from './backTargets'
import { goBackTo, type LeaveGuard } from './browserHistory'
import { closeTopOverlay, isOverlayOpen } from './overlayEvent'
import type { RouteState } from './routeStore'

/** Answers true when the screen took care of the press itself. */
type BackHandler = () => boolean | Promise<boolean>

const presses = createEmitter()
let registration: Promise<ListenerHandle> | null = null
/** The `onBack` of each page in view that has one, and whether the page holds unsaved work. */
const pageHandlers = new Map<BackHandler, boolean>()

/**
 * In a browser, Back first does what the phone's button does; then the browser goes its own way. So does
 * Forward on a page with unsaved work; on others, `onBack` may lead back.
 */
export const backGuard: LeaveGuard = {
  isNeeded: (isForward) => isOverlayOpen() || handlersOf(isForward).length > 0,
  async answer(isForward) {
    if (closeTopOverlay()) return true
    const answers = await Promise.all(handlersOf(isForward).map((onBack) => onBack()))
    return answers.includes(true)
  },
}

function handlersOf(isForward: boolean): BackHandler[] {
  const handlers = [...pageHandlers].filter(([, hasWork]) => hasWork || !isForward)
  return handlers.map(([onBack]) => onBack)
}

/**
 * Listens to the phone's back button until the returned function is called. The native side calls
 * each of its listeners in a task of its own, so an overlay that one listener closes would be gone
 * for the next. Only one is registered there, and it calls all of ours at once.
 */
export function listenToBackButton(listener: () => void): () => void {
  if (!nativeBridge.isNative()) return () => {}
  const unsubscribe = presses.subscribe(listener)
  if (!registration) {
    registration = nativeBridge.app.addListener('backButton', () => presses.emit())
    registration.catch(() => {})
  }
  return () => {
    unsubscribe()
    if (presses.hasListeners()) return
    registration?.then((handle) => handle.remove()).catch(() => {})
    registration = null
  }
}

/**
 * Handles the phone's back button for a screen: a press closes the newest open overlay, else it is
 * for `onBack`, else it leads to `fallback`. Every press reaches every mounted registration, so a
 * page that stays mounted passes `enabled` false while it is hidden. With unsaved work, `onBack` also
 * answers the browser's Forward.
 */
export function useHardwareBack(
  fallback: string,
  onBack?: BackHandler,
  enabled = true,
  hasWork = false,
): void {
  const press = useEffectEvent(async () => {
    if (!enabled || closeTopOverlay() || (await onBack?.())) return
    goBackTo(fallback)
  })
  const answer = useEffectEvent(() => onBack?.() ?? false)
  const answers = enabled && onBack !== undefined
  useEffect(() => {
    if (!answers) return
    const handler = () => answer()
    pageHandlers.set(handler, hasWork)
    return () => void pageHandlers.delete(handler)
  }, [answers, hasWork])
  useEffect(() => listenToBackButton(() => press()), [])
}

interface BackTargetOptions {
  fallback?: string
  onBack?: BackHandler
}

/** The way back of a screen that can be reached from several places, for its arrow and the back button. */
export function useBackTarget({ fallback, onBack }: BackTargetOptions = {}): {
  target: string | null
  goBack: () => Promise<void>
} {
  const { pathname, state } = useLocation()
  const target = useMemo(
    () => resolveBackTarget({ pathname, state: state as RouteState | null, fallback }),
    [pathname, state, fallback],
  )
  useHardwareBack(target ?? pathname, onBack, target !== null)
  return {
    target,
    goBack: async () => {
      if (await onBack?.()) return
      if (target !== null) goBackTo(target)
    },
  }
}
