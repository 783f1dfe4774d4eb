import {
  countEach,
  db,
  NOTHING_DONE,
  readTodaysSession,
  type SettingEntry,
  saveDailySession,
} from '../../../db/database'
import { joinLinkTypes } from '../../../db/settingJoins'
import { SETTINGS, type Setting, settingOfKey } from '../../../db/settingKeys'
import { readDailySnapshots } from '../../../db/study/dailySnapshots'
import { setTheme, THEME_KEY } from '../../../platform/theme/themeStore'
import { parseJsonRecord } from '../../../utils/json'
import { dateKey } from '../../../utils/time/days'
import type { IdMap } from './restoreSteps'

interface SettingsContext {
  books: IdMap
  /** Absent when decks and cards came with their ids. */
  decks?: IdMap
  /** Whether the device had cards of its own before the restore. */
  hadCards?: boolean
}

/** Each setting of the backup by its own rule. */
export async function restoreSettings(
  rows: SettingEntry[],
  context: SettingsContext,
): Promise<void> {
  const ownValues = new Map((await db.settings.toArray()).map(({ key, value }) => [key, value]))
  const values = new Map<string, string>()
  for (const { key, value } of rows) {
    const restored = restoredValue(key, value, ownValues.get(key), context)
    if (restored !== undefined) values.set(key, restored)
  }
  await db.settings.bulkPut([...values].map(([key, value]) => ({ key, value })))
  const sums = Object.values(SETTINGS).filter(({ restore }) => restore === 'recount')
  await db.settings.bulkDelete(sums.map(({ key }) => key))
  await continueStudyDay()
}

/** Clears the way for a backup that replaces the user's data: what it doesn't replace keeps its settings. */
export async function clearReplacedSettings(): Promise<void> {
  const { restore: joinExclusions } = SETTINGS.bookScanExclusions
  const staying: unknown[] = ['keep', 'changeLog', joinLinkTypes, joinExclusions]
  await db.settings.filter(({ key }) => !staying.includes(settingOfKey(key)?.restore)).delete()
}

/** Undefined for a setting that stays as it is on the device. */
function restoredValue(
  key: string,
  theirs: string,
  ours: string | undefined,
  { books, decks, hadCards }: SettingsContext,
): string | undefined {
  const setting = settingOfKey(key)
  const rule = setting?.restore ?? 'replace'
  if (typeof rule === 'function') return ours === undefined ? theirs : rule(theirs, ours)
  if (rule === 'studiedDeck' && hadCards) return undefined
  switch (rule) {
    case 'replace':
      return theirs
    case 'studiedDeck':
    case 'deckIds':
      return decks ? translateDeckIds(setting!, theirs, decks) : theirs
    case 'bookIds':
      return mergeUploadedBooks(theirs, ours, books)
    case 'cardIds':
      return decks ? undefined : theirs
    case 'keep':
    case 'changeLog':
    case 'reviewLog':
    case 'recount':
      return undefined
  }
}

/** Today's study goes on from the restored figures, or its next rating would replace them by its own. */
async function continueStudyDay(): Promise<void> {
  const sessionDate = dateKey(Date.now())
  const [snapshot] = await readDailySnapshots([sessionDate])
  const session = (await readTodaysSession()) ?? NOTHING_DONE
  if (!snapshot) return
  const { studyTime } = snapshot
  const isAhead = snapshot.totalLearned > session.totalLearned
  if (!isAhead && studyTime <= session.studyTime) return
  const counters = isAhead ? snapshot : { ...session, studyTime }
  await saveDailySession({ sessionDate, ...countEach((counter) => counters[counter]) })
}

/** Takes over the backup's theme, unless one was chosen on this device. */
export function restoreTheme(theme?: string): void {
  if (theme !== 'light' && theme !== 'dark' && theme !== 'system') return
  try {
    if (localStorage.getItem(THEME_KEY) !== null) return
    setTheme(theme)
    // Also when it is the default in force, which is not stored until the user chooses.
    localStorage.setItem(THEME_KEY, theme)
  } catch {
    // The data is restored all the same.
  }
}

/** Recommendations are kept by book id; under an old id they would mark, and withdraw, another book's. */
function mergeUploadedBooks(json: string, ownJson: string | undefined, bookIds: IdMap): string {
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
