import type { Book, Card, db, MediaRecord, PackageRecord, RevlogEntry } from '../../db/schema'

/** The layout of a backup file. People keep these files for years: fields are only ever added. */

export const BACKUP_FORMAT = 'nuvik-backup'
export const BACKUP_FORMAT_VERSION = 1
export const BACKUP_EXTENSION = '.nuvik'

export interface BackupManifest {
  format: typeof BACKUP_FORMAT
  version: number
  appVersion: string
  /** ISO 8601, in UTC. */
  exportedAt: string
  sourcePackages: BackupPackageEntry[]
  sourceBooks: BackupBookEntry[]
  sourceMedia: BackupMediaEntry[]
}

/** What a reader may rely on in a manifest of either layout. */
export type BackupContents = Pick<
  BackupManifest,
  'exportedAt' | 'sourcePackages' | 'sourceBooks' | 'sourceMedia'
>

export const PACKAGE_FIELDS = ['filename', 'deckNames', 'size', 'importedAt'] as const
export type BackupPackageEntry = Pick<PackageRecord, (typeof PACKAGE_FIELDS)[number]>

export const MEDIA_FIELDS = ['filename', 'mimeType', 'createdAt', 'source'] as const
export type BackupMediaEntry = Pick<MediaRecord, (typeof MEDIA_FIELDS)[number]>

export const BOOK_FIELDS = [
  'filename',
  'title',
  'author',
  'coverUrl',
  'coverThumbnail',
  'size',
  'addedAt',
  'format',
  'encoding',
  'txtFoldStyle',
  'txtRuleVersion',
  'lastOpenedAt',
  'source',
  'articleDateKey',
  'journalId',
  'journalVersion',
  // Only on a retired book, whose file in the archive is empty.
  'fileDropped',
] as const
export interface BackupBookEntry extends Pick<Book, (typeof BOOK_FIELDS)[number]> {
  /** The file's name under `books/`. */
  entryName: string
}

export const CARD_CONTENT_FIELDS = [
  'word',
  'back',
  'templateCss',
  'createdAt',
  'phonetic',
  'pos',
  'definitions',
  'example',
  'extraExample',
  'source',
  'notes',
  'audioEnabled',
  'exampleTranslation',
  'contextSentence',
  'contextSentences',
  'wordLinks',
  'editedAt',
] as const

export const CARD_SCHEDULING_FIELDS = [
  'easeFactor',
  'interval',
  'repetitions',
  'lapses',
  'lastReviewAt',
  'type',
  'queue',
  'learnStep',
  'originalInterval',
  'nextReviewAt',
  'stability',
  'difficulty',
  'randomOrder',
  'deletedAlone',
] as const

type CardField = (typeof CARD_CONTENT_FIELDS | typeof CARD_SCHEDULING_FIELDS)[number]

export interface BackupCardEntry extends Partial<Pick<Card, CardField>> {
  /** Empty for a card that came from no pack. */
  guid: string
  deckName: string
  deckId: number
  front: string
  oldId: number
}

export const REVLOG_FIELDS = [
  'ease',
  'interval',
  'lastInterval',
  'easeFactor',
  'reviewAt',
  'source',
] as const
export interface BackupRevlogEntry extends Pick<RevlogEntry, (typeof REVLOG_FIELDS)[number]> {
  cardGuid: string
  /** Only for a card without a guid; see `cardKeyOf`. */
  cardKey?: string
  cardOldId?: number
}

/**
 * The fields that a backup leaves out, with the reason. One that is neither carried above nor named
 * here does not compile, so that no new field goes missing unnoticed.
 */
export const NOT_CARRIED: {
  card: LeftOut<Card, BackupCardEntry>
  book: LeftOut<Book, BackupBookEntry>
  review: LeftOut<RevlogEntry, BackupRevlogEntry>
  media: LeftOut<MediaRecord, BackupMediaEntry>
  pack: LeftOut<PackageRecord, BackupPackageEntry>
} = {
  card: {
    id: 'is written as `oldId`',
  },
  book: {
    id: 'begins the `entryName`',
    data: 'is a file of its own under `books/`',
    deletedAt: 'a book in the trash is written as a retired one',
    ttsPosition: 'is carried with the place in the book',
  },
  review: {
    id: 'names nothing outside the log',
    cardId: 'is written as `cardOldId`',
  },
  media: {
    id: 'files are known by their names',
    data: 'is a file of its own under `media/`',
  },
  pack: {
    id: 'files are known by their names',
    data: 'is a file of its own under `apkg/`',
  },
}

type LeftOut<Row, Entry> = Record<Exclude<keyof Row, keyof Entry>, string>

export interface BackupSummary {
  decks: number
  cards: number
  /** Cards with a guid; `nativeCards` are the others. */
  matchedCards: number
  nativeCards: number
  revlogCount: number
}

export const EMPTY_SUMMARY: Readonly<BackupSummary> = {
  decks: 0,
  cards: 0,
  matchedCards: 0,
  nativeCards: 0,
  revlogCount: 0,
}

/** The tables whose rows are written as stored, with the ids of the device that wrote them. */
export const STORED_TABLES = [
  'decks',
  'settings',
  'epubProgress',
  'epubHighlights',
  'pageCache',
  'stagedWords',
  'wordLookups',
  'bookAnalysis',
  'readingExposure',
  'readingExposureUnits',
  'readingSessions',
  'readingHourly',
  'vocabSpotChecks',
  'vocabChangeLog',
  'wordNoteItems',
  'wordLinkItems',
  'wordPairNotes',
  'epubBookmarks',
  'articles',
  'articleJudgments',
  'bookReadingPlan',
] as const

export type StoredRows = {
  [Name in (typeof STORED_TABLES)[number]]: NonNullable<
    Awaited<ReturnType<(typeof db)[Name]['bulkGet']>>[number]
  >[]
}

export interface BackupState extends StoredRows {
  cardSchedule: BackupCardEntry[]
  revlogs: BackupRevlogEntry[]
  localStorage: { vesk_theme?: string }
  /** A book's id on the writing device → its `entryName`. */
  bookIdMap: Record<string, string>
  summary: BackupSummary
}

export function cardKeyOf(deckName = '', front = ''): string {
  return `${deckName}::${front}`
}

/**
 * A copy of the named fields, in their order, without those that the row lacks. Null counts as lacking,
 * since JSON writes it for NaN.
 */
export function pickFields<Row, Field extends keyof Row>(
  row: Row,
  fields: readonly Field[],
): Pick<Row, Field> {
  const picked = {} as Pick<Row, Field>
  for (const field of fields) if (row[field] != null) picked[field] = row[field]
  return picked
}
