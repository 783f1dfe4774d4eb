import { nativeBridge } from './nativeBridge'

/** Opens a page outside the app; never rejects. */
export async function openExternalUrl(url: string): Promise<void> {
  try {
    await nativeBridge.browser.open({ url })
  } catch {
    window.open(url, '_blank', 'noopener,noreferrer')
  }
}
