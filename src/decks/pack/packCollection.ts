/*
 * Turns the SQLite collection inside a pack into decks, notes with their cards, and note types, in
 * one shape for both layouts. The best readable entry is opened first, then the notes are read by
 * a query that both layouts share, and the schema decides which readers supply the rest. Deck and
 * note type ids become numbers, because cards and notes refer to them by `did` and `mid`. Results
 * are plain objects, so they outlive the database, which is closed at the end.
 */
import { MAX_DECK_DEPTH } from '../../db/decks/deckPaths'
import { loadSqlite, type SqliteDatabase } from '../../utils/sqlite'
import { throwIfAborted } from './cancellation'
import type { PackArchive } from './packArchive'
import { type CardTemplate, parseNotetypeConfig, parseTemplateConfig } from './protobuf'

export interface ApkgDeck {
  id: number
  /** The path, its parts joined by "::". */
  name: string
}

export interface ApkgNote {
  guid: string
  /** The id of its note type. */
  mid: number
  /**
   * In the order of the note type's `fields`: names and values are paired by position.
   */
  fields: string[]
  /** Each card's template ordinal and deck id. */
  cards: { ord: number; did: number }[]
}

export interface ApkgNotetype {
  fields: string[]
  css: string
  /** By ordinal. */
  templates: CardTemplate[]
}

export interface ApkgCollection {
  decks: ApkgDeck[]
  notes: ApkgNote[]
  notetypes: Map<number, ApkgNotetype>
}

/** A note type in the JSON of the older layout. */
interface LegacyModel {
  flds?: { name: string }[]
  tmpls?: { qfmt?: string; afmt?: string }[]
  css?: string
}

/** Best first: beside a newer collection, the older entry holds only a placeholder card. */
const COLLECTION_ENTRIES = ['collection.anki21b', 'collection.anki21', 'collection.anki2']
const NO_COLLECTION = '无法识别的 .apkg 文件格式，未找到有效的数据库文件'
const SEPARATOR = '\u001f'

export async function readApkgCollection(
  archive: PackArchive,
  signal?: AbortSignal,
): Promise<ApkgCollection> {
  // Opened before the `try`, since there is nothing to close when opening fails.
  const { database, isFallback } = await openApkgCollection(archive)
  try {
    // Everything after this runs without an await, so an abort during the queries goes unnoticed
    // until they are done.
    throwIfAborted(signal)
    const notes = readApkgNotes(database)
    // Importing the placeholder would pass an unreadable pack off as a success.
    if (isFallback && notes.length <= 1) throw new Error(NO_COLLECTION)
    const isNew = detectCollectionSchema(database) === 'new'
    return {
      decks: isNew ? readApkgDecks(database) : readApkgDecksLegacy(database),
      notes,
      notetypes: isNew ? readNotetypes(database) : readNotetypesLegacy(database),
    }
  } finally {
    database.close()
  }
}

/** `isFallback` when the pack has a better entry, which is damaged or too large. */
async function openApkgCollection(archive: PackArchive) {
  // Filtering this list, not the archive's names, keeps the best entry first. With
  // `collection.anki21b` unreadable beside `collection.anki2`, the second is opened as a fallback;
  // a pack holding only `collection.anki2` has no better entry, so even a single note is accepted.
  const entries = COLLECTION_ENTRIES.filter((entry) => archive.names.includes(entry))
  for (const entry of entries) {
    const bytes = await archive.read(entry)
    if (!bytes || !isSqliteDatabase(bytes)) continue
    return { database: (await loadSqlite()).openBytes(bytes), isFallback: entry !== entries[0] }
  }
  throw new Error(NO_COLLECTION)
}

function isSqliteDatabase(bytes: Uint8Array): boolean {
  // An SQLite file starts with a 16-byte header string: these 15 characters and a zero byte, which
  // is left out of the comparison.
  return bytes.length >= 16 && new TextDecoder().decode(bytes.subarray(0, 15)) === 'SQLite format 3'
}

/** The newer layout has tables for decks and note types; the older one keeps them as JSON in `col`. */
function detectCollectionSchema(database: SqliteDatabase): 'new' | 'old' {
  // In the older layout `decks` is a column of `col`, so no table of that name is found.
  const found = database.query(
    "select 1 from sqlite_master where type = 'table' and name = 'decks'",
  )
  return found.length > 0 ? 'new' : 'old'
}

function readApkgDecks(database: SqliteDatabase): ApkgDeck[] {
  // The index of names needs a collation that only the pack's maker has.
  const rows = database.query('select id, name from decks not indexed')
  return rows.map(([id, name]) => deckOf(id, name))
}

function readApkgDecksLegacy(database: SqliteDatabase): ApkgDeck[] {
  const decks = readLegacyJson<{ name: string }>(database, 'decks')
  return decks.map(([id, { name }]) => deckOf(id, name))
}

function deckOf(id: unknown, path: unknown): ApkgDeck {
  const name = String(path).replaceAll(SEPARATOR, '::')
  // "A::B::C" counts as three levels. One path that is too deep fails the whole import, even if
  // its deck has no cards.
  if (name.split('::').length > MAX_DECK_DEPTH) throw new Error('卡包的牌组层级过多')
  return { id: Number(id), name }
}

function readApkgNotes(database: SqliteDatabase): ApkgNote[] {
  // The join gives one row per card, so a note without cards drops out. The order decides the
  // sequence in which cards are imported.
  const rows = database.query(
    `select notes.guid, notes.mid, notes.flds, cards.ord, cards.did
     from notes join cards on cards.nid = notes.id order by notes.id, cards.ord`,
  ) as [guid: string, mid: number, flds: string, ord: number, did: number][]
  const notes = new Map<string, ApkgNote>()
  for (const [guid, mid, flds, ord, did] of rows) {
    // The first row of a guid sets the note type and fields; later rows add only their card. Three
    // cards of one note make three rows but one entry, and notes that share a guid are merged the
    // same way.
    const note = notes.get(guid) ?? { guid, mid, fields: flds.split(SEPARATOR), cards: [] }
    note.cards.push({ ord, did })
    notes.set(guid, note)
  }
  return [...notes.values()]
}

function readNotetypes(database: SqliteDatabase): Map<number, ApkgNotetype> {
  const notetypes = new Map<number, ApkgNotetype>()
  // Fields and settings may name a type in either order: whichever comes first creates it, and
  // what is absent stays empty.
  const ensureNotetype = (id: unknown) => {
    const notetype = notetypes.get(Number(id)) ?? { fields: [], css: '', templates: [] }
    notetypes.set(Number(id), notetype)
    return notetype
  }
  for (const [id, name] of database.query('select ntid, name from fields order by ntid, ord')) {
    ensureNotetype(id).fields.push(String(name))
  }
  for (const [id, config] of database.query('select id, config from notetypes')) {
    ensureNotetype(id).css = parseNotetypeConfig(bytesOf(config)).css
  }
  // Sorting lets each ordinal be compared with the length of the list so far. With ordinals 0, 1
  // and 3, the last meets a length of 2 and is dropped, so no template lands at another one's
  // index.
  const templateRows = database.query('select ntid, ord, config from templates order by ntid, ord')
  for (const [id, ord, config] of templateRows) {
    // Templates do not create a note type: those of an unknown one are skipped.
    const templates = notetypes.get(Number(id))?.templates
    // The first missing ordinal ends the list.
    if (templates && templates.length === ord) templates.push(parseTemplateConfig(bytesOf(config)))
  }
  return notetypes
}

function readNotetypesLegacy(database: SqliteDatabase): Map<number, ApkgNotetype> {
  // Here a template's place in the JSON array serves as its ordinal. A missing format becomes an
  // empty string, which makes `renderApkgCard` use its fallback.
  const models = readLegacyJson<LegacyModel>(database, 'models')
  return new Map(
    models.map(([id, { flds, tmpls, css }]) => [
      Number(id),
      {
        fields: flds?.map(({ name }) => name) ?? [],
        css: css ?? '',
        templates: (tmpls ?? []).map(({ qfmt, afmt }) => ({
          q_format: qfmt ?? '',
          a_format: afmt ?? '',
        })),
      },
    ]),
  )
}

function readLegacyJson<Member>(
  database: SqliteDatabase,
  column: 'decks' | 'models',
): [id: string, Member][] {
  // The column name is put into the SQL as text, so its type allows just these two.
  const [row] = database.query(`select ${column} from col limit 1`)
  // Without a row the result is empty, while malformed JSON throws and ends the import.
  return row ? Object.entries(JSON.parse(String(row[0]))) : []
}

function bytesOf(value: unknown): Uint8Array {
  return value instanceof Uint8Array ? value : new Uint8Array()
}
