import type { SettingEntry } from '../../db/schema'
import { isRecord, textOrEmpty } from '../../utils/json'
import {
  type BackupContents,
  type BackupState,
  type BackupSummary,
  EMPTY_SUMMARY,
  STORED_TABLES,
} from './backupFormat'

/** Screens render these fields or call string methods on them, in whichever table they occur. */
const TEXT_FIELDS = [
  'name',
  'description',
  'front',
  'back',
  'guid',
  'deckName',
  'title',
  'author',
  'filename',
  'entryName',
  'mimeType',
  'coverUrl',
  'word',
  'linkedWord',
  'lemma',
  'bookTitle',
  'chapterTitle',
  'exampleSentence',
  'contextSentence',
  'text',
  'note',
  'content',
  'dateKey',
]

/** The field without which a row of that list means nothing. */
const NAMING_FIELDS = new Map([
  ['decks', 'name'],
  ['decks.json', 'name'],
  ['stagedWords', 'word'],
  ['articles', 'dateKey'],
])

export function damagedBackupError(part?: string, cause?: unknown): Error {
  return new Error(`备份文件不完整或已损坏${part ? `（${part}）` : ''}`, { cause })
}

/** Gives every missing key its empty value. Throws on a list that no export could have written. */
export function normalizeBackupState(parsed: Record<string, unknown>): BackupState {
  const lists = [...STORED_TABLES, 'cardSchedule', 'revlogs']
  return {
    ...Object.fromEntries(lists.map((name) => [name, checkRows(parsed[name], name)])),
    settings: checkSettings(parsed.settings, 'settings'),
    localStorage: checkLocalStorage(parsed.localStorage),
    bookIdMap: isRecord(parsed.bookIdMap) ? parsed.bookIdMap : {},
    summary: checkSummary(parsed.summary),
  } as BackupState
}

export function normalizeManifest(parsed: Record<string, unknown>): BackupContents {
  return {
    exportedAt: textOrEmpty(parsed.exportedAt),
    sourcePackages: checkRows(parsed.sourcePackages, 'sourcePackages'),
    sourceBooks: checkRows(parsed.sourceBooks, 'sourceBooks'),
    sourceMedia: checkRows(parsed.sourceMedia, 'sourceMedia'),
  }
}

/** Leaving broken rows out would report a partial restore as a success, so they fail the file. */
export function checkRows<Row>(list: unknown, name: string): Row[] {
  if (list == null) return []
  const namingField = NAMING_FIELDS.get(name)
  const isSound = (row: unknown) =>
    isRecord(row) &&
    (!namingField || typeof row[namingField] === 'string') &&
    TEXT_FIELDS.every((field) => row[field] == null || typeof row[field] === 'string')
  if (!Array.isArray(list) || !list.every(isSound)) throw damagedBackupError(name)
  return list
}

/** A setting that is not text counts as unset. */
export function checkSettings(list: unknown, name: string): SettingEntry[] {
  return checkRows<SettingEntry>(list, name).filter(
    ({ key, value }) => typeof key === 'string' && typeof value === 'string',
  )
}

export function checkLocalStorage(stored: unknown): BackupState['localStorage'] {
  return { vesk_theme: isRecord(stored) ? textOrEmpty(stored.vesk_theme) : undefined }
}

function checkSummary(stored: unknown): BackupSummary {
  const summary = { ...EMPTY_SUMMARY }
  for (const name of Object.keys(summary) as (keyof BackupSummary)[]) {
    if (isRecord(stored) && typeof stored[name] === 'number') summary[name] = stored[name]
  }
  return summary
}
