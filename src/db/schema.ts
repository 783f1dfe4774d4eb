/*
 * Defines the one Dexie database handle and passes on the record types, so a single import gives
 * both. The constructor names the database, declares its versions and registers the file storage
 * layer, all before a first query can open it. The table fields add nothing at run time; they only
 * type what Dexie puts on the instance.
 */
import Dexie, { type EntityTable, type Table } from 'dexie'
import { fileStorage } from './fileStorage'
import type * as records from './records'
import { declareVersions } from './versions'

export * from './records'

/** The app's one handle to everything it keeps on the device; the first operation opens it. */
class CardDatabase extends Dexie {
  /**
   * `declare` emits no field: Dexie sets the table properties itself, from the declared versions.
   * A table named here but in no version would pass the type check and be undefined when used.
   * `EntityTable` lets an insert leave out `id`, while a plain `Table` wants the whole record.
   */
  declare decks: EntityTable<records.Deck, 'id'>
  declare cards: EntityTable<records.Card, 'id'>
  declare revlogs: EntityTable<records.RevlogEntry, 'id'>
  declare media: EntityTable<records.MediaRecord, 'id'>
  declare packages: EntityTable<records.PackageRecord, 'id'>
  declare settings: Table<records.SettingEntry, string>
  declare books: EntityTable<records.Book, 'id'>
  declare bookShelf: Table<records.ShelfBook, number>
  declare epubProgress: Table<records.EpubProgress, number>
  declare epubHighlights: EntityTable<records.EpubHighlight, 'id'>
  declare epubBookmarks: EntityTable<records.EpubBookmark, 'id'>
  declare pageCache: Table<records.PageCacheEntry, string>
  declare stagedWords: EntityTable<records.StagedWord, 'id'>
  /**
   * The key is a pair, so `get` takes `[word, bookId]` in this order.
   */
  declare wordLookups: Table<records.WordLookup, [word: string, bookId: number]>
  declare bookAnalysis: Table<records.BookAnalysis, number>
  declare readingExposure: EntityTable<records.ReadingExposure, 'id'>
  declare readingExposureUnits: EntityTable<records.ReadingExposureUnit, 'id'>
  declare readingSessions: EntityTable<records.ReadingSession, 'id'>
  declare readingHourly: EntityTable<records.ReadingHourly, 'id'>
  declare vocabSpotChecks: EntityTable<records.VocabSpotCheck, 'id'>
  declare vocabChangeLog: EntityTable<records.VocabChangeBatch, 'id'>
  declare wordLinkItems: EntityTable<records.WordLinkItem, 'id'>
  declare wordNoteItems: Table<records.WordNoteItem, number>
  declare wordPairNotes: Table<records.WordPairNote, [wordA: string, wordB: string, type: string]>
  declare articles: Table<records.DailyArticle, string>
  declare articleJudgments: EntityTable<records.ArticleJudgment, 'id'>
  declare bookReadingPlan: Table<records.BookReadingPlan, number>

  constructor() {
    super('MemoryCardDB')
    declareVersions(this)
    this.use(fileStorage)
  }
}

export const db = new CardDatabase()
