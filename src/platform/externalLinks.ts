import { nativeBridge } from './nativeBridge'

/** Opens a page outside the app; never rejects. */
export async function openExternalUrl(url: string): Promise<void> {
  try {
    await nativeBridge.browser.open({ url })
  } catch {
    window.open(url, '_blank', 'noopener,noreferrer')
  }
}

/** For a URL that came from outside: only web pages are opened. Never rejects. */
export async function tryOpenExternalUrl(url: string): Promise<boolean> {
  if (!/^https?:\/\//i.test(url)) return false
  await openExternalUrl(url)
  return true
}
