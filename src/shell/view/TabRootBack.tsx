/*
 * Handles the back button on top-level routes and shows the hint between the two presses that
 * leave the app. The time of the last press lives in a ref, the hint in state, and a change of
 * path clears both.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useLocation } from 'react-router-dom'
import { nativeBridge } from '../../platform/nativeBridge'
import { listenToBackButton } from '../../platform/navigation/hardwareBack'
import { closeTopOverlay } from '../../platform/navigation/overlayEvent'
import { matchRoute } from '../../platform/navigation/routes'
import { Toast } from '../../ui/overlays/Toast'

const EXIT_CONFIRM_WINDOW_MS = 2000

/** On the tab roots the back button closes an overlay, or leaves the app on its second press. */
export function TabRootBack() {
  const { pathname } = useLocation()
  const lastPressAt = useRef(0)
  const [hint, setHint] = useState({ presses: 0, shown: false })

  const forget = () => {
    // Zero lies so far in the past that the next press counts as a first one.
    lastPressAt.current = 0
    setHint((current) => ({ ...current, shown: false }))
  }

  const press = useEffectEvent(() => {
    if (matchRoute(pathname)?.route.level !== 0 || closeTopOverlay()) return
    // After a press at 10,000 ms, one at 12,000 still exits; one at 12,001 only shows the hint
    // again.
    if (Date.now() - lastPressAt.current <= EXIT_CONFIRM_WINDOW_MS) {
      forget()
      nativeBridge.app.exitApp().catch(() => {})
      return
    }
    lastPressAt.current = Date.now()
    // The count is the toast's key, so each new hint mounts a fresh toast.
    setHint(({ presses }) => ({ presses: presses + 1, shown: true }))
  })
  useEffect(() => listenToBackButton(() => press()), [])

  const leave = useEffectEvent(forget)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new path begins without a press
  useEffect(() => leave(), [pathname])

  return (
    <Toast
      key={hint.presses}
      message={hint.shown ? '再按一次退出' : null}
      anchor="center"
      durationMs={EXIT_CONFIRM_WINDOW_MS}
      onDismiss={() => setHint((current) => ({ ...current, shown: false }))}
    />
  )
}
