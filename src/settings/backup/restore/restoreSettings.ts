import { db, getSetting, type SettingEntry, setSetting } from '../../../db/database'
import { CUSTOM_LINK_TYPES_KEY, getCustomLinkTypes } from '../../../db/words/linkTypes'
import { UPLOADED_BOOKS_KEY } from '../../../library/sharedList/uploadedBooks'
import { setTheme, THEME_KEY } from '../../../platform/theme/themeStore'
import { parseJson, parseJsonRecord } from '../../../utils/json'
import { BACKUP_META_KEY } from '../backupFolder'
import type { IdMap } from './restoreSteps'

/** Counted anew when it is missing, which restored media make necessary. */
const AUDIO_CACHE_SIZE_KEY = 'tts_sentence_cache_bytes'

/** These describe the files of the device that wrote them, or hold its card ids. */
const DEVICE_KEYS = new Set([
  'mdict_dicts',
  'book_scan_cache',
  BACKUP_META_KEY,
  'overdue_redistributed',
  'hard_word_board_today',
  'hard_word_board_yesterday',
  AUDIO_CACHE_SIZE_KEY,
])
const DAILY_SESSION_KEY = /^session_\d{4}-\d{2}-\d{2}$/

export async function restoreSettings(
  rows: SettingEntry[],
  deckIds: IdMap,
  bookIds: IdMap,
): Promise<void> {
  const ownUploads = await getSetting(UPLOADED_BOOKS_KEY)
  const portable = rows
    .filter(({ key }) => !DEVICE_KEYS.has(key) && !DAILY_SESSION_KEY.test(key))
    .map(({ key, value }) => ({
      key,
      value: key === UPLOADED_BOOKS_KEY ? mergeUploadedBooks(value, ownUploads, bookIds) : value,
    }))
  const ownLinkTypes = await getCustomLinkTypes()
  await db.settings.bulkPut(remapDeckIdSettings(portable, deckIds))
  await db.settings.delete(AUDIO_CACHE_SIZE_KEY)

  // The device's links stay, so the types that the user made for them must stay too.
  const restored = await getCustomLinkTypes()
  const lost = ownLinkTypes.filter((own) => !restored.some(({ id }) => id === own.id))
  if (lost.length === 0) return
  const types = [...restored, ...lost].map((type, order) => ({ ...type, order }))
  await setSetting(CUSTOM_LINK_TYPES_KEY, JSON.stringify(types))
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
function mergeUploadedBooks(json: string, ownJson: string | null, bookIds: IdMap): string {
  const translated = Object.entries(parseJsonRecord(json) ?? {}).flatMap(([oldId, entry]) => {
    const id = bookIds.get(Number(oldId))
    return id === undefined ? [] : [[id, entry]]
  })
  return JSON.stringify({ ...Object.fromEntries(translated), ...parseJsonRecord(ownJson) })
}

function remapDeckIdSettings(rows: SettingEntry[], deckIds: IdMap): SettingEntry[] {
  return rows.map(({ key, value }) => {
    if (key === 'new_card_deck_order') return { key, value: remapDeckList(value, deckIds) }
    const holdsDeckId = key === 'selected_deck_id' || key === 'active_wordbook_id'
    if (!holdsDeckId || !Number.isFinite(Number(value))) return { key, value }
    return { key, value: String(deckIds.get(Number(value)) ?? '') }
  })
}

function remapDeckList(json: string, deckIds: IdMap): string {
  const oldIds = parseJson(json)
  const ids = Array.isArray(oldIds) ? oldIds.flatMap((id) => deckIds.get(id) ?? []) : []
  return JSON.stringify([...new Set(ids)])
}
