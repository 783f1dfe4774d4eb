import { UNSTUDIED } from '../../db/cards/cards'
import type { Card, SettingEntry } from '../../db/schema'
import { isRecord, isText, textOrEmpty } from '../../utils/json'
import {
  type BackupCardEntry,
  type BackupContents,
  type BackupState,
  type BackupSummary,
  EMPTY_SUMMARY,
  STORED_TABLES,
} from './backupFormat'

/** Screens render these fields or call string methods on them. */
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
]

/** Screens calculate with these, or make dates of them. */
const NUMBER_FIELDS = [
  'createdAt',
  'editedAt',
  'updatedAt',
  'addedAt',
  'importedAt',
  'exportedAt',
  'lastOpenedAt',
  'lastReviewAt',
  'nextReviewAt',
  'reviewAt',
  'lastLookupAt',
  'lastReadAt',
  'recordedAt',
  'visibleAt',
  'checkedAt',
  'judgedAt',
  'appliedAt',
  'analyzedAt',
  'computedAt',
  'timestamp',
  'interval',
  'lastInterval',
  'originalInterval',
  'stability',
  'difficulty',
  'easeFactor',
  'ease',
  'repetitions',
  'lapses',
  'learnStep',
  'randomOrder',
  'percentage',
  'bookCurrentPage',
  'bookTotalPages',
  'totalMs',
  'sessions',
  'hour',
  'count',
  'size',
  'netChange',
  'totalAfter',
  'totalWords',
  'furthestWord',
]

const LIST_FIELDS = [
  'contextSentences',
  'lemmas',
  'words',
  'missed',
  'quiz',
  'sectionWords',
  'cumulativeWords',
  'boundaries',
]

/** Beyond this number of milliseconds there are no dates. */
const LATEST_TIME = 8.64e15
const DAY_KEY = /^\d{4}-\d{2}-\d{2}$/

/** How a field has to be where a row has it, in whichever table it occurs. */
const FIELD_CHECKS = new Map<string, (value: unknown) => boolean>([
  ...TEXT_FIELDS.map((field) => [field, isText] as const),
  ...NUMBER_FIELDS.map((field) => [field, isUsableNumber] as const),
  ...LIST_FIELDS.map((field) => [field, Array.isArray] as const),
  ['dateKey', (value) => isText(value) && DAY_KEY.test(value)],
])

/** Records of former versions that nothing reads. */
const UNREAD_LISTS = ['pageCache', 'page_cache.json']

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
  const lists = [...STORED_TABLES, 'revlogs']
  return {
    ...Object.fromEntries(lists.map((name) => [name, checkRows(parsed[name], name)])),
    cardSchedule: checkRows<BackupCardEntry>(parsed.cardSchedule, 'cardSchedule').map(
      withSoundMemory,
    ),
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
  const checks = UNREAD_LISTS.includes(name) ? undefined : FIELD_CHECKS
  const isSound = (row: unknown) =>
    isRecord(row) &&
    (!namingField || typeof row[namingField] === 'string') &&
    Object.keys(row).every(
      (field) => row[field] == null || (checks?.get(field)?.(row[field]) ?? true),
    )
  if (!Array.isArray(list) || !list.every(isSound)) throw damagedBackupError(name)
  return list
}

function isUsableNumber(value: unknown): boolean {
  return typeof value === 'number' && Math.abs(value) <= LATEST_TIME
}

/** The scheduler refuses to rate a card whose memory state is out of range. */
export function withSoundMemory<Row extends Partial<Card>>(card: Row): Row {
  const stability = card.stability ?? 0
  const difficulty = card.difficulty ?? UNSTUDIED.difficulty
  const isSound = stability >= 0 && difficulty >= 1 && difficulty <= 10
  if (isSound) return card
  const inRange = Math.min(10, Math.max(1, difficulty))
  return { ...card, stability: Math.max(0, stability), difficulty: inRange }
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
