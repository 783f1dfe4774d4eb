import type Dexie from 'dexie'
import type { Transaction } from 'dexie'
import * as books from './upgrades/books'
import * as cards from './upgrades/cards'
import * as decks from './upgrades/decks'
import * as words from './upgrades/words'

/** Every change of `TABLES` or `UPGRADES` needs a higher one. */
const CURRENT_VERSION = 57

/** The primary key first, then the indexes. */
const TABLES = {
  decks: '++id, name, parentId, createdAt',
  cards:
    '++id, deckId, guid, [deckId+front], type, [type+randomOrder], queue, nextReviewAt, createdAt',
  revlogs: '++id, cardId, reviewAt',
  media: '++id, filename, createdAt',
  packages: '++id, filename, importedAt',
  settings: 'key',
  books: '++id, title, addedAt, deletedAt',
  epubProgress: 'bookId',
  epubHighlights: '++id, bookId, createdAt',
  pageCache: 'id',
  stagedWords: '++id, word, bookId, cardId, createdAt',
  wordLookups: '[word+bookId], bookId, lastLookupAt',
  bookAnalysis: 'bookId',
  readingExposure: '++id, [bookId+sectionHref], bookId, recordedAt',
  readingSessions: '++id, [bookId+dateKey], bookId, dateKey, lastReadAt',
  vocabSpotChecks: '++id, roundId, lemma, checkedAt',
  vocabChangeLog: '++id, timestamp, source, [source+timestamp]',
  wordLinkItems: '++id, stagedWordId, linkedWord, [stagedWordId+type], toId',
  wordNoteItems: 'stagedWordId',
  wordPairNotes: '[wordA+wordB+type]',
  readingHourly: '++id, [bookId+dateKey+hour], bookId, dateKey',
  epubBookmarks: '++id, bookId, cfi, createdAt',
  bookShelf: 'id, addedAt, deletedAt',
  readingExposureUnits: '++id, [bookId+unitKey], bookId, sectionHref, visibleAt',
  articles: 'dateKey',
  articleJudgments: '++id, [dateKey+lemma], dateKey, cardId, lemma, applied, judgedAt',
  bookReadingPlan: 'bookId',
}

/** Each rewrites the records that the versions before its own left. */
const UPGRADES: Record<number, (transaction: Transaction) => Promise<void>> = {
  2: cards.convertFirstCards,
  4: cards.addTemplateCss,
  5: cards.addMemoryState,
  7: cards.addGuids,
  10: cards.shuffle,
  16: words.splitMeanings,
  27: words.dropStatus,
  36: words.moveLinksAndNotes,
  38: words.findLinkTargets,
  40: words.removeInlineTags,
  46: decks.linkNested,
  48: books.wrapBytes,
  49: books.nameFormats,
  50: books.nameFoldStyles,
  51: books.fillShelf,
  53: decks.markBookDecks,
  54: books.fillOpeningTimes,
  55: cards.numberByCreation,
}

/**
 * A database of any former release first gets today's tables and indexes, then the upgrades that
 * it has missed.
 *
 * The tables are declared once, and last: with every declaration Dexie parses the tables of all
 * versions again, and declaring them version by version took a third of the app's start.
 */
export function declareVersions(database: Dexie): void {
  for (const [version, upgrade] of Object.entries(UPGRADES)) {
    database.version(Number(version)).upgrade(upgrade)
  }
  database.version(CURRENT_VERSION)
  // Only the upgrade to 36 reads these two.
  database.version(38).stores({ wordLinks: null, wordNotes: null })
  database.version(2).stores({
    ...TABLES,
    wordLinks: '++id, word, linkedWord, [word+type]',
    wordNotes: 'word',
  })
}
