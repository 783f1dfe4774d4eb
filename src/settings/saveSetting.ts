import { setSetting } from '../db/settings'

/** Stores a choice in the background; the page shows it at once and never reads it back. */
export function saveSetting(key: string, value: string | number | boolean): void {
  setSetting(key, String(value)).catch((error) => {
    console.error(`[settings] Saving ${key} failed:`, error)
  })
}
