import type Dexie from 'dexie'
import type { Transaction } from 'dexie'
import * as books from './upgrades/books'
import * as cards from './upgrades/cards'
import * as decks from './upgrades/decks'
import * as words from './upgrades/words'

interface Version {
  /** Tables that are new or got other indexes; `null` removes one. The others stay as they were. */
  stores?: Record<string, string | null>
  /** Rewrites the records that older versions left. */
  upgrade?: (transaction: Transaction) => Promise<void>
}

/**
 * Every version that changed something, so that a database written by any former release opens.
 * What stands here is history: a change of the tables is a new version at the end.
 */
const versions: Record<number, Version> = {
  1: { stores: { decks: '++id, name, createdAt', cards: '++id, deckId, nextReviewAt, createdAt' } },
  2: {
    stores: {
      cards: '++id, deckId, type, queue, nextReviewAt, createdAt',
      revlogs: '++id, cardId, reviewAt',
    },
    upgrade: cards.convertFirstCards,
  },
  3: { stores: { media: '++id, filename, createdAt' } },
  4: { upgrade: cards.addTemplateCss },
  5: { upgrade: cards.addMemoryState },
  7: {
    stores: { cards: '++id, deckId, guid, type, queue, nextReviewAt, createdAt' },
    upgrade: cards.addGuids,
  },
  8: { stores: { packages: '++id, filename, importedAt' } },
  9: { stores: { settings: 'key' } },
  10: { upgrade: cards.shuffle },
  11: { stores: { cards: '++id, deckId, type, queue, nextReviewAt, createdAt' } },
  12: {
    stores: { cards: '++id, deckId, type, [type+randomOrder], queue, nextReviewAt, createdAt' },
  },
  13: {
    stores: {
      books: '++id, title, addedAt',
      epubProgress: 'bookId',
      epubHighlights: '++id, bookId, createdAt',
    },
  },
  14: { stores: { pageCache: 'id' } },
  15: {
    stores: {
      decks: '++id, name, parentId, createdAt',
      stagedWords: '++id, word, bookId, createdAt',
    },
  },
  16: {
    stores: { stagedWords: '++id, word, bookId, status, createdAt' },
    upgrade: words.splitMeanings,
  },
  17: { stores: { wordLookups: '[word+bookId], bookId, lastLookupAt' } },
  18: { stores: { bookAnalysis: 'bookId' } },
  20: {
    stores: {
      cards:
        '++id, deckId, [deckId+front], type, [type+randomOrder], queue, nextReviewAt, createdAt',
    },
  },
  23: { stores: { readingExposure: '++id, [bookId+sectionHref], bookId, recordedAt' } },
  24: { stores: { stagedWords: '++id, word, bookId, status, cardId, createdAt' } },
  25: { stores: { readingSessions: '++id, [bookId+dateKey], bookId, dateKey, lastReadAt' } },
  26: {
    stores: {
      cards:
        '++id, deckId, guid, [deckId+front], type, [type+randomOrder], queue, nextReviewAt, createdAt',
    },
  },
  27: {
    stores: { stagedWords: '++id, word, bookId, cardId, createdAt' },
    upgrade: words.dropStatus,
  },
  29: { stores: { vocabSpotChecks: '++id, roundId, lemma, checkedAt' } },
  30: { stores: { vocabChangeLog: '++id, timestamp, source, [source+timestamp]' } },
  34: { stores: { wordLinks: '++id, word, linkedWord, [word+type]' } },
  35: { stores: { wordNotes: 'word' } },
  36: {
    stores: {
      wordLinkItems: '++id, stagedWordId, linkedWord, [stagedWordId+type]',
      wordNoteItems: 'stagedWordId',
    },
    upgrade: words.moveLinksAndNotes,
  },
  37: { stores: { wordLinks: null, wordNotes: null } },
  38: {
    stores: { wordLinkItems: '++id, stagedWordId, linkedWord, [stagedWordId+type], toId' },
    upgrade: words.findLinkTargets,
  },
  39: { stores: { wordPairNotes: '[wordA+wordB+type]' } },
  40: { upgrade: words.removeInlineTags },
  41: { stores: { readingHourly: '++id, [bookId+dateKey+hour], bookId, dateKey' } },
  43: { stores: { epubBookmarks: '++id, bookId, cfi, createdAt' } },
  44: { stores: { books: '++id, title, addedAt, deletedAt' } },
  46: { upgrade: decks.linkNested },
  48: { upgrade: books.wrapBytes },
  49: { upgrade: books.nameFormats },
  50: { upgrade: books.nameFoldStyles },
  51: { stores: { bookShelf: 'id, addedAt, deletedAt' }, upgrade: books.fillShelf },
  52: {
    stores: { readingExposureUnits: '++id, [bookId+unitKey], bookId, sectionHref, visibleAt' },
  },
  53: { upgrade: decks.markBookDecks },
  54: { upgrade: books.fillOpeningTimes },
  55: { upgrade: cards.numberByCreation },
  56: {
    stores: {
      articles: 'dateKey',
      articleJudgments: '++id, [dateKey+lemma], dateKey, cardId, lemma, applied, judgedAt',
    },
  },
  57: { stores: { bookReadingPlan: 'bookId' } },
}

/**
 * Declares the versions that rewrite records and the last one. What the versions between them
 * changed comes along with the next: each declaration makes the library parse all earlier ones
 * again, which would cost every start of the app.
 */
export function declareVersions(database: Dexie): void {
  const last = Math.max(...Object.keys(versions).map(Number))
  let pending: Record<string, string | null> = {}
  for (const [key, { stores, upgrade }] of Object.entries(versions)) {
    pending = { ...pending, ...stores }
    if (!upgrade && Number(key) !== last) continue
    const version = database.version(Number(key)).stores(pending)
    if (upgrade) version.upgrade(upgrade)
    pending = {}
  }
}
