import { hasOpenLayer, useLayerListener } from './layerListener'

/** Detail of the window event `nuvik:close-overlays`: the overlay that closes sets `consumed`. */
interface CloseOverlaysDetail {
  consumed: boolean
}

const CLOSE_OVERLAYS = 'nuvik:close-overlays'

/** Asks the newest open overlay to close; true when there was one. */
export function closeTopOverlay(): boolean {
  const detail: CloseOverlaysDetail = { consumed: false }
  window.dispatchEvent(new CustomEvent(CLOSE_OVERLAYS, { detail }))
  return detail.consumed
}

/** True while an overlay is open that the back button would close. */
export function isOverlayOpen(): boolean {
  return hasOpenLayer(CLOSE_OVERLAYS)
}

/** While `open`, the back button calls `onClose`, unless an overlay that opened later takes the press. */
export function useCloseOnBack(open: boolean, onClose: () => void): void {
  useLayerListener(CLOSE_OVERLAYS, open, (event) => {
    const { detail } = event as CustomEvent<CloseOverlaysDetail | null>
    if (!detail || detail.consumed) return
    detail.consumed = true
    onClose()
  })
}
