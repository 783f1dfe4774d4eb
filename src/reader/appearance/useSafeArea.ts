import { useEffect, useState } from 'react'
import { READER_IMMERSIVE_EVENT } from './readerFullscreen'

/** In pixels. */
interface SafeArea {
  top: number
  bottom: number
}

/** A smaller change is rounding, and not worth laying the book out again. */
const CHANGE_THRESHOLD_PX = 0.5

/** The distances that the page keeps from the screen's edges; the frame cannot measure them itself. */
export function useSafeArea(): SafeArea {
  const [area, setArea] = useState(measureSafeArea)
  useEffect(() => {
    const listening = new AbortController()
    const update = () => {
      const next = measureSafeArea()
      setArea((known) => (differs(known, next) ? next : known))
    }
    for (const event of ['resize', 'orientationchange', READER_IMMERSIVE_EVENT]) {
      window.addEventListener(event, update, listening)
    }
    window.visualViewport?.addEventListener('resize', update, listening)
    return () => listening.abort()
  }, [])
  return area
}

function differs(a: SafeArea, b: SafeArea): boolean {
  return Math.max(Math.abs(a.top - b.top), Math.abs(a.bottom - b.bottom)) > CHANGE_THRESHOLD_PX
}

export function measureSafeArea(): SafeArea {
  const probe = document.createElement('div')
  probe.style.cssText = `position: fixed; visibility: hidden;
    padding: env(safe-area-inset-top, 0px) 0 var(--reader-safe-bottom, 0px)`
  document.body.append(probe)
  const { paddingTop, paddingBottom } = getComputedStyle(probe)
  probe.remove()
  return { top: Number.parseFloat(paddingTop) || 0, bottom: Number.parseFloat(paddingBottom) || 0 }
}
