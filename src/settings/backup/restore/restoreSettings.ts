import { db, readSetting, type SettingEntry, writeSetting } from '../../../db/database'
import { SETTINGS, type Setting, settingOfKey } from '../../../db/settingKeys'
import { getCustomLinkTypes } from '../../../db/words/linkTypes'
import { setTheme, THEME_KEY } from '../../../platform/theme/themeStore'
import { parseJsonRecord } from '../../../utils/json'
import type { IdMap } from './restoreSteps'

export async function restoreSettings(
  rows: SettingEntry[],
  deckIds: IdMap,
  bookIds: IdMap,
): Promise<void> {
  const ownUploads = await readSetting(SETTINGS.recommendedBooks)
  const ownLinkTypes = await getCustomLinkTypes()
  const portable = rows.flatMap(({ key, value }) => {
    const setting = settingOfKey(key)
    if (setting?.device) return []
    if (setting?.holdsDeckIds) return [{ key, value: translateDeckIds(setting, value, deckIds) }]
    if (setting !== SETTINGS.recommendedBooks) return [{ key, value }]
    return [{ key, value: mergeUploadedBooks(value, ownUploads, bookIds) }]
  })
  await db.settings.bulkPut(portable)
  // The restored media have to be counted too.
  await db.settings.delete(SETTINGS.sentenceAudioBytes.key)

  // The device's links stay, so the types that the user made for them must stay too.
  const restored = await getCustomLinkTypes()
  const lost = ownLinkTypes.filter((own) => !restored.some(({ id }) => id === own.id))
  if (lost.length === 0) return
  const types = [...restored, ...lost].map((type, order) => ({ ...type, order }))
  await writeSetting(SETTINGS.customLinkTypes, JSON.stringify(types))
}

export function restoreTheme(theme?: string): void {
  if (theme !== 'light' && theme !== 'dark' && theme !== 'system') return
  setTheme(theme)
  try {
    // Also when it is the default in force, which is not stored until the user chooses.
    localStorage.setItem(THEME_KEY, theme)
  } catch {
    // The data is restored all the same.
  }
}

/** Recommendations are kept by book id; under an old id they would mark, and withdraw, another book's. */
function mergeUploadedBooks(json: string, ownJson: string, bookIds: IdMap): string {
  const translated = Object.entries(parseJsonRecord(json) ?? {}).flatMap(([oldId, entry]) => {
    const id = bookIds.get(Number(oldId))
    return id === undefined ? [] : [[id, entry]]
  })
  return JSON.stringify({ ...Object.fromEntries(translated), ...parseJsonRecord(ownJson) })
}

/** A deck that was not restored is left out. */
function translateDeckIds(setting: Setting<unknown>, text: string, deckIds: IdMap): string {
  const { serialize = String } = setting
  const stored = setting.parse(text)
  if (Array.isArray(stored)) return serialize(stored.flatMap((id) => deckIds.get(id) ?? []))
  return typeof stored === 'number' ? serialize(deckIds.get(stored) ?? null) : text
}
