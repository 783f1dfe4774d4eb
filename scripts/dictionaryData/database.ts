import { sha256 } from '@noble/hashes/sha2.js'
import type { SqliteEngine } from '../../src/utils/sqlite.ts'

/** The columns of `entries`, where what is empty is stored as NULL, and the word's spelling. */
export interface EntryRow {
  word: string
  /** The word with its capitals, such as "China" or "TV". */
  spelling?: string
  p?: string
  t?: string
  d?: string
  pos?: string
  x?: string
}

export interface DatabaseContent {
  entries: (EntryRow & { rank?: number; chineseTerms?: Iterable<[string, number]> })[]
  pronunciations: [word: string, ipa: string][]
}

const SCHEMA = [
  'CREATE TABLE entries (word TEXT NOT NULL, p TEXT, t TEXT, d TEXT, pos TEXT, x TEXT)',
  'CREATE UNIQUE INDEX entries_word ON entries (word)',
  'CREATE TABLE coca_rank (word TEXT PRIMARY KEY, r INTEGER NOT NULL) WITHOUT ROWID',
  'CREATE TABLE spelling (word TEXT PRIMARY KEY, written TEXT NOT NULL) WITHOUT ROWID',
  'CREATE TABLE pron (word TEXT PRIMARY KEY, ipa TEXT NOT NULL) WITHOUT ROWID',
  `CREATE TABLE zh_index (term TEXT NOT NULL, rid INTEGER NOT NULL, prom INTEGER NOT NULL,
    PRIMARY KEY (term, rid)) WITHOUT ROWID`,
]

/** The bytes of `dict.sqlite`. Runs in Node and in a browser, where tests write small ones. */
export function writeDatabase(sqlite: SqliteEngine, content: DatabaseContent) {
  const database = sqlite.openBytes()
  for (const sql of ['PRAGMA journal_mode = OFF', 'BEGIN', ...SCHEMA]) database.query(sql)
  const insertEntry = database.prepare('INSERT INTO entries VALUES (?, ?, ?, ?, ?, ?)')
  const insertRank = database.prepare('INSERT INTO coca_rank VALUES (?, ?)')
  const insertSpelling = database.prepare('INSERT INTO spelling VALUES (?, ?)')
  const insertTerm = database.prepare('INSERT INTO zh_index VALUES (?, ?, ?)')
  const insertPronunciation = database.prepare('INSERT INTO pron VALUES (?, ?)')

  for (const [index, entry] of content.entries.entries()) {
    const { word, spelling = word, p, t, d, pos, x, rank, chineseTerms = [] } = entry
    insertEntry.all(word, ...[p, t, d, pos, x].map((text) => text || null))
    if (spelling !== word) insertSpelling.all(word, spelling)
    if (rank) insertRank.all(word, rank)
    for (const [term, prominence] of chineseTerms) insertTerm.all(term, index + 1, prominence)
  }
  for (const [word, ipa] of content.pronunciations) insertPronunciation.all(word, ipa)
  for (const sql of ['COMMIT', 'VACUUM']) database.query(sql)
  const bytes = database.toBytes()
  database.close()
  return padByContent(bytes)
}

/**
 * The app tells a new dictionary by its size alone, and a small change keeps the number of pages.
 * So up to 64 KiB of zeros follow the last page, as many as the digest says; SQLite ignores them.
 */
function padByContent(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const padded = new Uint8Array(bytes.length + new DataView(sha256(bytes).buffer).getUint16(0))
  padded.set(bytes)
  return padded
}
