import { nativeBridge } from '../../platform/nativeBridge'

export interface BridgeFrame {
  fetch: (url: string, init: RequestInit) => Promise<Response>
  /** To be called once the body has been read. */
  remove: () => void
}

/**
 * Requests whose answers arrive piece by piece. The native shell replaces the page's `fetch` with
 * one that waits for the whole body; a fresh frame still has the browser's own.
 */
export function openBridgeFrame(): BridgeFrame {
  if (!nativeBridge.isNative() || !document.body) return { fetch, remove() {} }
  const frame = document.createElement('iframe')
  frame.hidden = true
  document.body.append(frame)
  return {
    async fetch(url, init) {
      const response = await frame.contentWindow?.fetch(url, init).catch(() => undefined)
      return response ?? fetch(url, init)
    },
    remove: () => frame.remove(),
  }
}
