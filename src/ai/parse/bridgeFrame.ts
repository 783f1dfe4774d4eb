import { nativeBridge } from '../../platform/nativeBridge'

export interface BridgedResponse {
  response: Response
  /** To be called once the body has been read. */
  cleanup: () => void
}

/**
 * A request whose answer arrives piece by piece. The native shell replaces the page's `fetch` with
 * one that waits for the whole body; a fresh frame still has the browser's own.
 */
export async function fetchViaBridgeFrame(
  url: string,
  init: RequestInit,
): Promise<BridgedResponse> {
  if (nativeBridge.isNative() && document.body) {
    const frame = document.createElement('iframe')
    frame.hidden = true
    document.body.append(frame)
    const response = await frame.contentWindow?.fetch(url, init).catch(() => undefined)
    if (response) return { response, cleanup: () => frame.remove() }
    frame.remove()
  }
  return { response: await fetch(url, init), cleanup() {} }
}
