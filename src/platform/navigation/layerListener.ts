import { useEffectEvent, useLayoutEffect, useMemo } from 'react'

/** By event: the open layers that listen to it. The number of a layer tells when it opened. */
const listeningLayers = new Map<string, Set<number>>()
let lastLayer = 0

/** True while a layer that listens to the event is open. */
export function hasOpenLayer(type: string): boolean {
  return Boolean(listeningLayers.get(type)?.size)
}

/**
 * Listens on the window while a layer is open. Of the open layers that listen to one event, only
 * the newest gets it.
 */
export function useLayerListener(
  type: string,
  open: boolean,
  listener: (event: Event) => void,
): void {
  // Rendering reaches an outer layer before those inside it, and effects the other way round.
  const layer = useMemo(() => (open ? ++lastLayer : 0), [open])
  const onEvent = useEffectEvent(listener)
  useLayoutEffect(() => {
    if (!layer) return
    const layers = listeningLayers.get(type) ?? new Set()
    listeningLayers.set(type, layers.add(layer))
    const onWindowEvent = (event: Event) => {
      if (layer === Math.max(...layers)) onEvent(event)
    }
    window.addEventListener(type, onWindowEvent)
    return () => {
      layers.delete(layer)
      window.removeEventListener(type, onWindowEvent)
    }
  }, [type, layer])
}
