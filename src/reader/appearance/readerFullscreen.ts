import { readSetting, writeSetting } from '../../db/database'
import { SETTINGS } from '../../db/settingKeys'
import { nativeBridge } from '../../platform/nativeBridge'

/** Sent on the window after the reader's system bars have changed. */
export const READER_IMMERSIVE_EVENT = 'nuvik:immersive-change'

export async function loadReaderFullscreen(): Promise<boolean> {
  const chosen = await readSetting(SETTINGS.readerFullscreen)
  return chosen ?? readSetting(SETTINGS.formerReaderFullscreen)
}

export function saveReaderFullscreen(on: boolean): Promise<void> {
  return writeSetting(SETTINGS.readerFullscreen, on)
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
