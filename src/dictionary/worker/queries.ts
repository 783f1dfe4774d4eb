import { parseJson } from '../../utils/json'
import type { SqliteDatabase, SqlRow, SqlValue } from '../../utils/sqlite'
import { EVERYDAY_PROMINENCE, GIVEN_PROMINENCE } from '../chineseText'
import type { DictEntry, ZhCandidate } from './protocol'

/**
 * Everything the worker asks of the dictionary's database. Words are given in lower case; only those that
 * their capitals tell from others are stored with them, as "US" and "Polish" are.
 */
export interface DictionaryQueries {
  entryOf: (word: string) => DictEntry | null
  /** Those of the words that are not headwords; one statement, however many they are. */
  missingHeadwords: (words: string[]) => Set<string>
  rankOf: (word: string) => number
  /** The word with its capitals, such as "China" or "TV". */
  spellingOf: (word: string) => string
  pronunciationOf: (word: string) => string | undefined
  /** The first plain headwords (a to z and hyphens) that begin with the prefix. */
  completionsOf: (prefix: string) => ZhCandidate[]
  /** The plain headwords among which near spellings are sought. */
  fuzzyWordCandidates: (firstLetter: string) => string[]
  /** The headwords with a Chinese term that begins with this one, the most prominent first. */
  headwordsForTerm: (term: string) => ZhCandidate[]
  /** Whether the team gave a word this Chinese term, or one that begins with it. */
  beginsPlainTerm: (term: string) => boolean
  /** The few plainest headwords for exactly this Chinese term; none when only a rarity means it. */
  plainHeadwordsFor: (term: string) => ZhCandidate[]
  /** The headwords that have a Chinese term for every one of the segments. */
  headwordsForSegments: (segments: string[]) => ZhCandidate[]
}

/** Of a word that the frequency table lacks. */
export const NO_RANK = 999_999
const FUZZY_WORD_LIMIT = 20_000

const PLAIN_WORD_IN_RANGE = "word >= ? AND word < ? AND word NOT GLOB '*[^a-z-]*' ORDER BY word"
const CANDIDATE_COLUMNS = 'e.word, e.pos, e.t'
const FREQUENT_FIRST = 'c.r IS NULL, c.r'
const JOIN_RANK = 'LEFT JOIN coca_rank c ON c.word = e.word'

/**
 * Prepares the statements once. Throws when a table is missing; with `allowMissingTables` only
 * `entries` is needed, and questions about the other tables find nothing.
 */
export function prepareQueries(
  database: SqliteDatabase,
  { allowMissingTables = false } = {},
): DictionaryQueries {
  const prepareExtra = (sql: string, canBeMissing = allowMissingTables) => {
    try {
      return database.prepare(sql)
    } catch (error) {
      if (canBeMissing) return undefined
      throw error
    }
  }
  const entry = database.prepare('SELECT p, t, d, pos, x FROM entries WHERE word = ? LIMIT 1')
  const missing = database.prepare(
    'SELECT value FROM json_each(?) WHERE NOT EXISTS (SELECT 1 FROM entries WHERE word = value)',
  )
  const completions = database.prepare(
    `SELECT word, pos, t FROM entries WHERE ${PLAIN_WORD_IN_RANGE} LIMIT 8`,
  )
  const plainHeadwords = database.prepare(
    `SELECT word FROM entries WHERE ${PLAIN_WORD_IN_RANGE} LIMIT ${FUZZY_WORD_LIMIT}`,
  )
  const rank = prepareExtra('SELECT r FROM coca_rank WHERE word = ?')
  // A dictionary that was stored before there were spellings serves without a connection.
  const spelling = prepareExtra('SELECT written FROM spelling WHERE word = ?', true)
  const pronunciation = prepareExtra('SELECT ipa FROM pron WHERE word = ?')
  const chinesePrefix = prepareExtra(
    `SELECT ${CANDIDATE_COLUMNS}, z.term = ?1 AND z.prom >= ${EVERYDAY_PROMINENCE}
     FROM zh_index z JOIN entries e ON e.rowid = z.rid ${JOIN_RANK}
     WHERE z.term >= ?1 AND z.term < ?2 ORDER BY z.prom DESC, ${FREQUENT_FIRST} LIMIT 64`,
  )
  const plainPrefix = prepareExtra(
    `SELECT 1 FROM zh_index WHERE term >= ? AND term < ? AND prom >= ${GIVEN_PROMINENCE} LIMIT 1`,
  )
  const plainChinese = prepareExtra(
    `SELECT ${CANDIDATE_COLUMNS} FROM zh_index z JOIN entries e ON e.rowid = z.rid
     WHERE z.term = ? AND z.prom >= ${GIVEN_PROMINENCE} ORDER BY z.prom DESC LIMIT 3`,
  )

  const spellingOf = (word: string) => toText(spelling?.all(word)[0]?.[0]) || word
  const toCandidates = (rows: SqlRow[]) =>
    rows.flatMap((row) => {
      const word = toText(row[0])
      return word ? [{ ...toCandidate(row), word: spellingOf(word) }] : []
    })

  return {
    spellingOf,
    entryOf(word) {
      const [row] = entry.all(word)
      return row ? toDictEntry(row) : null
    },
    missingHeadwords: (words) =>
      new Set(missing.all(JSON.stringify(words)).map(([word]) => toText(word))),
    rankOf: (word) => toRank(rank?.all(word)[0]?.[0]),
    pronunciationOf: (word) => toText(pronunciation?.all(word)[0]?.[0]).trim() || undefined,
    completionsOf: (prefix) => toCandidates(completions.all(...prefixRange(prefix))),
    fuzzyWordCandidates: (letter) =>
      plainHeadwords.all(...prefixRange(letter)).map(([word]) => toText(word)),
    headwordsForTerm: (term) => toCandidates(chinesePrefix?.all(...prefixRange(term)) ?? []),
    beginsPlainTerm: (term) => !!plainPrefix?.all(...prefixRange(term)).length,
    plainHeadwordsFor: (term) => toCandidates(plainChinese?.all(term.toLowerCase()) ?? []),
    headwordsForSegments(segments) {
      const conditions = segments.map(
        () => 'e.rowid IN (SELECT rid FROM zh_index WHERE term >= ? AND term < ?)',
      )
      const sql = `SELECT ${CANDIDATE_COLUMNS} FROM entries e ${JOIN_RANK}
        WHERE ${conditions.join(' AND ')} ORDER BY ${FREQUENT_FIRST} LIMIT 128`
      return toCandidates(database.query(sql, ...segments.flatMap(prefixRange)))
    },
  }
}

/** The bounds, lower inclusive and upper exclusive, of all texts that begin with the prefix. */
function prefixRange(prefix: string): [string, string] {
  const lower = prefix.toLowerCase()
  return [lower, prefixUpperBound(lower)]
}

function prefixUpperBound(prefix: string): string {
  if (!prefix) return ''
  return prefix.slice(0, -1) + String.fromCharCode(prefix.charCodeAt(prefix.length - 1) + 1)
}

function toDictEntry(row: SqlRow): DictEntry | null {
  const entry: DictEntry = {}
  for (const [column, field] of (['p', 't', 'd', 'pos'] as const).entries()) {
    const text = toText(row[column]).trim()
    if (text) entry[field] = text
  }
  const examples = toText(row[4])
  if (examples) entry.x = parseExamplesField(examples)
  return Object.keys(entry).length > 0 ? entry : null
}

function parseExamplesField(text: string): DictEntry['x'] {
  if (!text.trim().startsWith('[')) return text
  const parsed = parseJson(text)
  return Array.isArray(parsed) ? parsed : text
}

function toCandidate([, pos, t, isListed]: SqlRow): Omit<ZhCandidate, 'word'> {
  return { pos: pos === null ? undefined : toText(pos), t: toText(t), isListed: isListed === 1 }
}

function toText(value: SqlValue | undefined): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

function toRank(value: SqlValue | undefined): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : NO_RANK
}
