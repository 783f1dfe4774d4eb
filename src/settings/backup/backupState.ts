/*
 * Reads the database in one go and turns the rows into the state object of a backup. The first
 * step only touches the database, the second only reshapes the rows it is given, apart from
 * looking up the current theme. Cards become entries that carry their deck's name, and reviews are
 * then linked to those entries, so the entries have to be built first.
 */
import {
  type Book,
  type Card,
  db,
  type MediaRecord,
  type PackageRecord,
  type RevlogEntry,
} from '../../db/database'
import { indexDecks } from '../../db/decks/deckPaths'
import { getThemeState, THEME_KEY } from '../../platform/theme/themeStore'
import {
  type BackupCardEntry,
  type BackupRevlogEntry,
  type BackupState,
  CARD_CONTENT_FIELDS,
  CARD_SCHEDULING_FIELDS,
  cardKeyOf,
  pickFields,
  REVLOG_FIELDS,
  STORED_TABLES,
  type StoredRows,
} from './backupFormat'

export interface DatabaseRows extends StoredRows {
  cards: Card[]
  revlogs: RevlogEntry[]
  packages: PackageRecord[]
  media: MediaRecord[]
  books: Book[]
}

/** One transaction, so that a card rated meanwhile is in the backup with its review or not at all. */
export function readDatabaseRows(): Promise<DatabaseRows> {
  const names = [...STORED_TABLES, 'cards', 'revlogs', 'packages', 'media', 'books']
  return db.transaction('r', names, async () => {
    const lists = await Promise.all(names.map((name) => db.table(name).toArray()))
    // `Promise.all` keeps the order of `names`, so the index pairs each table with its own rows.
    return Object.fromEntries(names.map((name, at) => [name, lists[at]])) as unknown as DatabaseRows
  })
}

/** The content of `state.json`, with its keys in the order of the format. */
export function buildBackupState(
  rows: DatabaseRows,
  bookIdMap: Record<string, string>,
): BackupState {
  const decksById = indexDecks(rows.decks).byId
  // A card whose deck is missing gets an empty deck name instead of failing the export.
  const cardSchedule = rows.cards.map((card) => cardEntryOf(card, decksById.get(card.deckId)?.name))
  const cardsById = new Map(cardSchedule.map((entry) => [entry.oldId, entry]))
  // Cards with a guid count as matched and the rest as native: of 10 cards, 4 with a guid give 4
  // and 6.
  const matchedCards = cardSchedule.filter(({ guid }) => guid).length
  // The listening position of a book fills in below where its progress row has none of its own.
  const listened = new Map(rows.books.map(({ id, ttsPosition }) => [id, ttsPosition]))
  // The tables not named here land in `laterTables` and go to the end of the state.
  const { decks, settings, epubProgress, epubHighlights, pageCache, ...laterTables } = pickFields(
    rows,
    STORED_TABLES,
  )
  return {
    decks,
    cardSchedule,
    revlogs: rows.revlogs.map((log) => revlogEntryOf(log, cardsById.get(log.cardId))),
    settings,
    epubProgress: epubProgress.map((place) => ({
      ...place,
      ttsPosition: place.ttsPosition ?? listened.get(place.bookId),
    })),
    epubHighlights,
    pageCache,
    localStorage: { vesk_theme: localStorage.getItem(THEME_KEY) || getThemeState().mode },
    bookIdMap,
    summary: {
      decks: decks.length,
      cards: cardSchedule.length,
      matchedCards,
      nativeCards: cardSchedule.length - matchedCards,
      revlogCount: rows.revlogs.length,
    },
    ...laterTables,
  }
}

function cardEntryOf(card: Card, deckName = ''): BackupCardEntry {
  return {
    guid: card.guid ?? '',
    deckName,
    deckId: card.deckId,
    front: card.front ?? '',
    oldId: card.id,
    ...pickFields(card, CARD_CONTENT_FIELDS),
    ...pickFields(card, CARD_SCHEDULING_FIELDS),
  }
}

function revlogEntryOf(log: RevlogEntry, card?: BackupCardEntry): BackupRevlogEntry {
  // The guid identifies the card if it has one, otherwise the key made from deck name and front
  // does. The old id is kept either way, even for a review whose card no longer exists.
  return {
    cardGuid: card?.guid ?? '',
    cardKey: card?.guid ? undefined : cardKeyOf(card?.deckName, card?.front),
    cardOldId: log.cardId,
    ...pickFields(log, REVLOG_FIELDS),
  }
}
