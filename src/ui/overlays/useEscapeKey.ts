import { useLayerListener } from '../../platform/navigation/layerListener'

/** Escape anywhere in the window closes the newest of the open overlays. */
export function useEscapeKey(active: boolean, onEscape: () => void): void {
  useLayerListener('keydown', active, (event) => {
    if ((event as KeyboardEvent).key !== 'Escape') return
    // What this closes is gone before the next listener is asked, which would then be the newest.
    event.stopImmediatePropagation()
    onEscape()
  })
}
