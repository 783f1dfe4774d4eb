import type { InsertType } from 'dexie'
import type { ContextSnapshot } from '../utils/markup/contextSnapshot'
import type { TxtFoldStyle } from '../utils/txt/paragraphs'
import { FIRST_TXT_RULES, type TxtRuleVersion } from '../utils/txt/ruleVersion'

export type { ContextSnapshot, TxtFoldStyle }

/**
 * The records of the on-device database. Times are milliseconds since the epoch, card intervals
 * seconds, day keys local dates such as "2024-03-05". An optional field is absent from records
 * written before it existed, and a flag that is indexed is 0 or 1, since booleans are no keys.
 */

export const CardType = { New: 0, Learn: 1, Review: 2, Relearn: 3 } as const
export type CardType = (typeof CardType)[keyof typeof CardType]

/** A relearning card sits in the learning queue. */
export const CardQueue = { New: 0, Learn: 1, Review: 2 } as const
export type CardQueue = (typeof CardQueue)[keyof typeof CardQueue]

export const SEC_PER_DAY = 86400
/** Interval from which a review card counts as mature. */
export const MATURITY_SECS = 21 * SEC_PER_DAY

/** The store numbers these records itself, so a new one may come without its id. */
export type NewRecord<T extends { id: number }> = InsertType<T, 'id'>

/** Older records hold plain bytes where newer ones hold a blob. */
export type StoredBytes = Blob | ArrayBuffer

export interface Deck {
  id: number
  /** Decks of older data are nested only by "::" paths in their names. */
  name: string
  description: string
  parentId?: number
  /** "manual" occurs in older data and means the same as absent. */
  source?: 'book' | 'custom' | 'import' | 'manual'
  createdAt: number
}

/** What a rating changes on a card. */
export interface SchedulingFields {
  type: CardType
  queue: CardQueue
  /** From the last rating to the due time, in seconds. */
  interval: number
  repetitions: number
  lapses: number
  /** In days; 0 while the card has no memory state. */
  stability: number
  difficulty: number
  learnStep: number
  easeFactor: number
  originalInterval: number
  lastReviewAt: number
  /** 0 for a card never scheduled, -1 for a suspended one. */
  nextReviewAt: number
}

export interface Card extends SchedulingFields {
  id: number
  deckId: number
  /** HTML; for a card made from a word its sound tag followed by the word. */
  front: string
  back: string
  templateCss?: string
  /** Present, even when empty, on every card that came from a card pack. */
  guid?: string
  /** On a hidden card: it was deleted by itself, so it stays hidden when its deck comes back. */
  deletedAlone?: boolean
  word?: string
  /** JSON text of `CardDefinition[]`. */
  definitions?: string
  contextSentence?: string
  contextSentences?: string[]
  /** Title of the book that the word came from. */
  source?: string
  phonetic?: string
  notes?: string
  /** JSON text of `WordLinkGroup[]`. */
  wordLinks?: string
  /** When the user last changed the text; absent while it is as the card was made. */
  editedAt?: number
  /** Place in the order in which new cards are introduced. */
  randomOrder: number
  createdAt: number

  // Written by former versions only, still shown and backed up.
  pos?: string
  example?: string
  exampleTranslation?: string
  extraExample?: string
  audioEnabled?: boolean
}

/** One entry of a card's `definitions`. */
export interface CardDefinition {
  pos: string
  text: string
  example?: string
  exampleTranslation?: string
  senseNote?: string
}

/** One group of a card's `wordLinks`: the linked words of one link type with its colours. */
export interface WordLinkGroup {
  type: string
  label: string
  fg: string
  bg: string
  items: { word: string; note?: string }[]
}

export interface RevlogEntry {
  id: number
  cardId: number
  /** 0 Again, 2 Hard, 3 Good, 5 Easy. */
  ease: number
  interval: number
  lastInterval: number
  easeFactor: number
  reviewAt: number
  /** Present when the rating came from a judgment in a daily article. */
  source?: 'article'
}

export interface MediaRecord {
  id: number
  filename: string
  data: StoredBytes
  mimeType: string
  /** Moved forward on use, so it is also the time of the last use. */
  createdAt: number
  /** Where the pronunciation service took the audio from. */
  source?: string
}

/** An imported card pack, kept for backups. */
export interface PackageRecord {
  id: number
  filename: string
  data: StoredBytes
  size: number
  deckNames: string[]
  importedAt: number
}

export interface SettingEntry {
  key: string
  value: string
}

export type BookFormat = 'epub' | 'mobi' | 'txt'

export interface Book {
  id: number
  title: string
  author: string
  /** Data URL of the cover, "" when there is none. */
  coverUrl: string
  coverThumbnail?: string
  filename: string
  /** Empty once the file was dropped. */
  data: StoredBytes
  size: number
  addedAt: number
  format?: BookFormat
  encoding?: string
  txtFoldStyle?: TxtFoldStyle
  /** Absent on text books from before the second rules, and on articles. */
  txtRuleVersion?: TxtRuleVersion
  /** Absent on the user's own books. */
  source?: 'article' | 'journal'
  articleDateKey?: string
  journalId?: string | number
  journalVersion?: number
  /** 0 or absent while the book is not in the trash. */
  deletedAt?: number
  fileDropped?: boolean
  /** Out of date as soon as the shelf's copy knows a later time. */
  lastOpenedAt?: number
  /** Where former versions kept what `EpubProgress` holds now. */
  ttsPosition?: string
}

/** The light copy of a user's book that the shelf lists. */
export interface ShelfBook {
  id: number
  title: string
  author: string
  cover: string
  format?: BookFormat
  addedAt: number
  deletedAt: number
  lastOpenedAt?: number
}

export interface EpubProgress {
  bookId: number
  cfi: string
  /** Place in the whole book from 0 to 1, despite its name. */
  percentage: number
  chapterTitle: string
  bookCurrentPage: number
  bookTotalPages: number
  /** Place in the current chapter from 0 to 1. */
  fraction?: number | null
  scrollTop?: number | null
  /** JSON text of the read-aloud position; empty once listening reached the end. */
  ttsPosition?: string
  updatedAt: number
}

export interface EpubHighlight {
  id: number
  bookId: number
  cfiRange: string
  text: string
  note: string
  color: string
  createdAt: number
}

export interface EpubBookmark {
  id: number
  bookId: number
  cfi: string
  chapterHref: string
  chapterTitle: string
  pageAtSave: { current: number; total: number } | null
  chapterFraction: number | null
  createdAt: number
}

/** Left by former versions; only backups and the removal of a book touch it. */
export interface PageCacheEntry {
  id: string
  [field: string]: unknown
}

/** Stand in for the book of a word that was saved from the dictionary. */
export const DICTIONARY_BOOK_ID = -1
export const DICTIONARY_BOOK_TITLE = '词典'

/** A word the user saved from a book or from the dictionary. */
export interface StagedWord extends Partial<ContextSnapshot> {
  id: number
  word: string
  inflection?: string
  bookId: number
  bookTitle: string
  cfi: string
  exampleSentence: string
  phonetic: string
  pos: string
  /** JSON text of a list of `{pos, text}`, or plain text. */
  definition: string
  /** HTML from a dictionary, which may be an imported one: never shown unsanitised. */
  meaning: string
  extraExample?: string
  cardId?: number | null
  /** Only `false` hides the word's marks in the reader. */
  highlightInReader?: boolean
  createdAt: number
  /** Where former versions kept the sentence. */
  contextSentence?: string
}

export interface WordLookup {
  word: string
  bookId: number
  count: number
  lastLookupAt: number
}

export interface BookAnalysis {
  bookId: number
  totalTokens: number
  uniqueLemmaCount: number
  lemmaFreq: Record<string, number>
  sectionCount: number
  analyzedAt: number
  analyzerVersion: number
  sectionWords?: number[]
}

/** Which lemmas the user read in a section; one record per book and section. */
export interface ReadingExposure {
  id: number
  bookId: number
  sectionHref: string
  lemmas: string[]
  dwellStartMs: number
  dwellEndMs: number
  recordedAt: number
}

/** Which lemmas came into view in one unit of text; one record per book and unit. */
export interface ReadingExposureUnit {
  id: number
  bookId: number
  sectionHref: string
  unitKey: string
  lemmas: string[]
  visibleAt: number
}

/** Reading time of a book on one day. */
export interface ReadingSession {
  id: number
  bookId: number
  dateKey: string
  totalMs: number
  sessions: number
  lastReadAt: number
  updatedAt: number
}

/** Reading time of a book in one local hour of a day. */
export interface ReadingHourly {
  id: number
  bookId: number
  dateKey: string
  hour: number
  totalMs: number
  updatedAt: number
}

export interface VocabSpotCheck {
  id: number
  roundId: string
  lemma: string
  known: boolean
  prevStatus: string
  checkedAt: number
}

export type VocabChangeSource = 'review' | 'reading' | 'spot_check' | 'mle_test'

/** One batch of changes to the user's known-word count. */
export interface VocabChangeBatch {
  id: number
  timestamp: number
  source: VocabChangeSource
  changeType: string
  /** Former versions stored some batches without it. */
  lemmas?: string[]
  lemmaKnown?: boolean[]
  count: number
  direction: -1 | 0 | 1
  netChange: number
  totalAfter: number
  /**
   * JSON text: the estimates before and after a vocabulary test (`from`, `to`), or by how much the
   * total changed where that isn't `netChange` (`totalChange`).
   */
  meta?: string
}

export interface WordLinkItem {
  id: number
  stagedWordId: number
  linkedWord: string
  type: string
  /** The staged word that the link points to, when there is one. */
  toId?: number | null
  createdAt: number
}

export interface WordNoteItem {
  stagedWordId: number
  content: string
  updatedAt: number
}

/** A note on two linked words; `wordA` is the smaller one by code units. */
export interface WordPairNote {
  wordA: string
  wordB: string
  type: string
  content: string
  updatedAt: number
}

export interface StoryQuizItem {
  word: string
  options: { en: string; zh: string }[]
  correctIndex: number
}

export interface DailyArticle {
  dateKey: string
  topicKey: string
  topicTitle: string
  topicLabel: string
  topicSource: string
  body: string
  words: string[]
  /** The sentences of the article in which each target word occurs. */
  positions: Record<string, string[]>
  hits: Record<string, number>
  missed: string[]
  quiz: StoryQuizItem[]
  quizStatus: 'pending' | 'ready' | 'partial' | 'failed'
  cardMap: Record<string, number>
  createdAt: number
  bookId?: number
}

/** The user's judgment of a target word, applied later to the word's card as a rating. */
export interface ArticleJudgment {
  id: number
  dateKey: string
  cardId?: number
  lemma: string
  result: 'known' | 'unknown' | 'senseUnfamiliar'
  rating: 'again' | 'hard' | null
  assisted: boolean
  chosenIndex: number
  contextSentence: string
  judgedAt: number
  applied: 0 | 1
  dropped: 0 | 1
  noCard?: 1
  appliedAt?: number
}

export interface BookReadingPlan {
  bookId: number
  targetDays: number
  totalWords: number
  sectionWords: number[]
  cumulativeWords: number[]
  /** Word positions at which the plan's days end, from 0 to `totalWords`. */
  boundaries: number[]
  lastWord: number
  furthestWord: number
  /** Where a jump beyond `furthestWord` landed, until so much was read on from there that it counts. */
  jumpedTo?: number
  lastNotifiedDay: number
  algoVersion: number
  sourceSize: number
  sourceAddedAt: number
  computedAt: number
  updatedAt: number
}

export function bookFormatOf(book: Pick<Book, 'format'>): BookFormat {
  return book.format ?? 'epub'
}

export function txtFoldStyleOf(book: Pick<Book, 'txtFoldStyle'>): TxtFoldStyle {
  return book.txtFoldStyle ?? 'auto'
}

export function txtRuleVersionOf(book: Pick<Book, 'txtRuleVersion'>): TxtRuleVersion {
  return book.txtRuleVersion ?? FIRST_TXT_RULES
}

/**
 * Whether a book is gone from shelf and trash and only its entry is left, to which the user's notes,
 * words and reading time belong.
 */
export function isRetired({ deletedAt, fileDropped }: Partial<Book>): boolean {
  return fileDropped === true && !deletedAt
}

/** Whether a book has a place on the shelf, which generated articles and retired books lack. */
export function isShelfBook(book: Partial<Book>): boolean {
  return book.source !== 'article' && book.source !== 'journal' && !isRetired(book)
}

/** The shelf's copy of a book; null for one without a place there. */
export function shelfBookOf(book: NewRecord<Book>): ShelfBook | null {
  if (!book.id || !isShelfBook(book)) return null
  return {
    id: book.id,
    title: book.title,
    author: book.author,
    addedAt: book.addedAt,
    cover: book.coverThumbnail || book.coverUrl || '',
    format: book.format,
    deletedAt: book.deletedAt ?? 0,
    lastOpenedAt: book.lastOpenedAt,
  }
}
