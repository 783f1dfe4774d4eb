import { getSetting, setSetting } from '../../db/database'
import { nativeBridge } from '../../platform/nativeBridge'

/** Sent on the window after the reader's system bars have changed. */
export const READER_IMMERSIVE_EVENT = 'nuvik:immersive-change'

const KEY = 'reader_fullscreen'
const LEGACY_KEY = 'hide_status_bar'

export async function loadReaderFullscreen(): Promise<boolean> {
  return ((await getSetting(KEY)) ?? (await getSetting(LEGACY_KEY))) === 'true'
}

export function saveReaderFullscreen(on: boolean): Promise<void> {
  return setSetting(KEY, String(on))
}

/** Hides or shows the phone's status bar; with `readerBars` false it gives all bars back. Never fails. */
export async function applyReaderFullscreen(hidden: boolean, readerBars = true): Promise<void> {
  if (!nativeBridge.isNative()) return
  try {
    if (readerBars) await nativeBridge.fullscreen.setReaderBars({ statusBarHidden: hidden })
    else await nativeBridge.fullscreen.setImmersive({ hidden: false })
  } catch {
    return
  }
  window.dispatchEvent(new Event(READER_IMMERSIVE_EVENT))
}
