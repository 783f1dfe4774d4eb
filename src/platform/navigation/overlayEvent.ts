import { useEffect, useEffectEvent } from 'react'

/** Detail of the window event `nuvik:close-overlays`: the first overlay that closes sets `consumed`. */
export interface CloseOverlaysDetail {
  consumed: boolean
}

const CLOSE_OVERLAYS = 'nuvik:close-overlays'
const PRE_CLOSE_CHECK = 'nuvik:pre-close-check'

/** Asks one open overlay to close; true when one did. */
export function closeTopOverlay(): boolean {
  const detail: CloseOverlaysDetail = { consumed: false }
  window.dispatchEvent(new CustomEvent(CLOSE_OVERLAYS, { detail }))
  return detail.consumed
}

/**
 * Closes an overlay when the back button asks for it.
 * Of several open overlays the one that began to listen first closes, so an overlay that sits in a
 * page for good and opens above sheets listens `always`; the others listen only while open.
 */
export function useCloseOnOverlayEvent(open: boolean, onClose: () => void, always = false): void {
  const answer = useEffectEvent((event: Event) => {
    const { detail } = event as CustomEvent<CloseOverlaysDetail>
    if (!open || !detail || detail.consumed) return
    detail.consumed = true
    onClose()
  })
  const listening = open || always
  useEffect(() => {
    if (!listening) return
    const listener = (event: Event) => answer(event)
    window.addEventListener(CLOSE_OVERLAYS, listener)
    return () => window.removeEventListener(CLOSE_OVERLAYS, listener)
  }, [listening])
}

/** Detail of the window event `nuvik:pre-close-check`: a panel that takes the press sets `handled`. */
export interface PreCloseCheckDetail {
  handled: boolean
}

/** The excerpt notebook asks its list before it leaves; true when the list had something to close. */
export function runPreCloseCheck(): boolean {
  const detail: PreCloseCheckDetail = { handled: false }
  window.dispatchEvent(new CustomEvent(PRE_CLOSE_CHECK, { detail }))
  return detail.handled
}

/** Answers `runPreCloseCheck`; `takePress` returns true when it had something to close. */
export function usePreCloseCheck(takePress: () => boolean): void {
  const answer = useEffectEvent((event: Event) => {
    if (takePress()) (event as CustomEvent<PreCloseCheckDetail>).detail.handled = true
  })
  useEffect(() => {
    const listener = (event: Event) => answer(event)
    window.addEventListener(PRE_CLOSE_CHECK, listener)
    return () => window.removeEventListener(PRE_CLOSE_CHECK, listener)
  }, [])
}
