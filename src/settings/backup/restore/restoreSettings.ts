import {
  db,
  readTodaysSession,
  type SettingEntry,
  saveDailySession,
  writeSetting,
} from '../../../db/database'
import { SETTINGS, type Setting, settingOfKey } from '../../../db/settingKeys'
import { readDailySnapshots } from '../../../db/study/dailySnapshots'
import { getCustomLinkTypes } from '../../../db/words/linkTypes'
import { setTheme, THEME_KEY } from '../../../platform/theme/themeStore'
import { numberOrZero, parseJson, parseJsonRecord, recordsIn } from '../../../utils/json'
import { dateKey } from '../../../utils/time/days'
import type { IdMap } from './restoreSteps'

type JoinValues = (theirs: string, ours: string) => string

/** Records of what the user did, which settings of a backup must not set back. */
const JOINS = new Map<Setting<unknown> | undefined, JoinValues>([
  [SETTINGS.vocabTest, chooseByAmount('testedAt')],
  [SETTINGS.dailySnapshot, chooseByAmount('totalLearned', 'studyTime')],
  [SETTINGS.deletedLearnedCards, joinCounts],
  [SETTINGS.deletedReviews, joinCounts],
  [SETTINGS.deletedReadingTime, joinCounts],
  // The backup's cards come with the names of their pictures.
  [SETTINGS.packMediaMap, (_, ours) => ours],
  [SETTINGS.vocabTestHistory, joinLists(({ date, estimateSize }) => `${date} ${estimateSize}`, 1)],
  [SETTINGS.spotCheckHistory, joinLists(({ roundId }) => String(roundId), -1)],
])

/** Restored together with the log of known words. */
const WITH_CHANGE_LOG = new Set<Setting<unknown> | undefined>([
  SETTINGS.loggedWordStatuses,
  SETTINGS.loggedWordTotal,
  SETTINGS.knownWordsByDay,
])

export async function restoreSettings(
  rows: SettingEntry[],
  deckIds: IdMap,
  bookIds: IdMap,
): Promise<void> {
  const ownLinkTypes = await getCustomLinkTypes()
  const ownValues = new Map((await db.settings.toArray()).map(({ key, value }) => [key, value]))
  const portable = rows.flatMap(({ key, value }) => {
    const setting = settingOfKey(key)
    const ours = ownValues.get(key)
    if (setting?.device || WITH_CHANGE_LOG.has(setting)) return []
    if (setting?.holdsDeckIds) return [{ key, value: translateDeckIds(setting, value, deckIds) }]
    if (setting === SETTINGS.recommendedBooks) {
      return [{ key, value: mergeUploadedBooks(value, ours, bookIds) }]
    }
    const join = ours === undefined ? undefined : JOINS.get(setting)
    return [{ key, value: join ? join(value, ours!) : value }]
  })
  await db.settings.bulkPut(portable)
  await continueStudyDay()
  // The restored media have to be counted too.
  await db.settings.delete(SETTINGS.sentenceAudioBytes.key)

  // The device's links stay, so the types that the user made for them must stay too.
  const restored = await getCustomLinkTypes()
  const lost = ownLinkTypes.filter((own) => !restored.some(({ id }) => id === own.id))
  if (lost.length === 0) return
  const types = [...restored, ...lost].map((type, order) => ({ ...type, order }))
  await writeSetting(SETTINGS.customLinkTypes, JSON.stringify(types))
}

/** Today's study goes on from the restored figures, or its next rating would replace them by its own. */
async function continueStudyDay(): Promise<void> {
  const sessionDate = dateKey(Date.now())
  const [snapshot] = await readDailySnapshots([sessionDate])
  const session = await readTodaysSession()
  if (!snapshot || snapshot.totalLearned <= (session?.sessionProgress ?? 0)) return
  await saveDailySession(snapshot.totalLearned, {
    sessionDate,
    N_new_today: snapshot.newLearned,
    T_session: snapshot.studyTime,
    newCardTime: snapshot.newCardTime,
  })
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

/** The record that is ahead in the first of the fields in which the two differ. */
function chooseByAmount(...fields: string[]): JoinValues {
  return (theirs, ours) => {
    const [backup, own] = [parseJsonRecord(theirs), parseJsonRecord(ours)]
    const leads = fields.map((field) => numberOrZero(backup?.[field]) - numberOrZero(own?.[field]))
    return (leads.find((lead) => lead !== 0) ?? 0) > 0 || !own ? theirs : ours
  }
}

/** The larger count of each day. */
function joinCounts(theirs: string, ours: string): string {
  const joined = parseJsonRecord(ours) ?? {}
  for (const [day, count] of Object.entries(parseJsonRecord(theirs) ?? {})) {
    joined[day] = Math.max(numberOrZero(joined[day]), numberOrZero(count))
  }
  return JSON.stringify(joined)
}

/** Both lists' entries once each by date, `direction` being -1 for a list that begins with the newest. */
function joinLists(
  keyOf: (entry: Record<string, unknown>) => string,
  direction: 1 | -1,
): JoinValues {
  return (theirs, ours) => {
    const entries = [theirs, ours].flatMap((list) => recordsIn(parseJson(list)))
    const byKey = new Map(entries.map((entry) => [keyOf(entry), entry]))
    const isLater = (a: { date?: unknown }, b: { date?: unknown }) =>
      Number(a.date! > b.date!) - Number(a.date! < b.date!)
    return JSON.stringify([...byKey.values()].sort((a, b) => direction * isLater(a, b)))
  }
}
