import type { Setting } from '../db/settingKeys'
import { writeSetting } from '../db/settings'

/** Stores a choice in the background; the page shows it at once and never reads it back. */
export function saveSetting<Value>(setting: Setting<Value>, value: NoInfer<Value>): void {
  writeSetting(setting, value).catch((error) => {
    console.error(`[settings] Saving ${setting.key} failed:`, error)
  })
}
