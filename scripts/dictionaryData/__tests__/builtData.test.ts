import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { definitionsByPos } from '../../../src/dictionary/glossLines'
import { lookupEntries } from '../../../src/dictionary/worker/lookup'
import { prepareQueries } from '../../../src/dictionary/worker/queries'
import { shortGlossOf } from '../../../src/reader/marks/wordGlosses'
import type { SqliteDatabase } from '../../../src/utils/sqlite'
import { smallDictionary } from '../../../tests/fixtures/dictionary'
import { loadNodeSqlite } from '../../nodeSqlite'
import { DICTIONARY_FOLDER, prepareDictionaries } from '../../prepare.mjs'
import { readLexicon } from '../lexicon'

const read = (name: string) => readFileSync(join(DICTIONARY_FOLDER, name))
let database: SqliteDatabase

beforeAll(async () => {
  prepareDictionaries()
  database = (await loadNodeSqlite()).openBytes(read('dict.sqlite'))
}, 600_000)

// Every stored or published book fingerprint holds this table's digest. If this test fails, undo
// the change to the table: another digest makes all of those fingerprints invalid.
test('the frequency table never changes', () => {
  expect(createHash('sha256').update(read('coca-frequency.json')).digest('hex')).toBe(
    'dc3ab21b0f08aa6c8a0c657c7eed8d06b7f3e7ac9cc00f02d3ed94bd88f89171',
  )
})

test("a look-up opens with the lexicon's first rendering", () => {
  const queries = prepareQueries(database)
  const wrong: string[] = []
  for (const [word, { formOf, parts }] of readLexicon()) {
    const { entry, allEntries } = lookupEntries(queries, word)
    const headword = allEntries.find((found) => found.entry === entry)?.headword.toLowerCase()
    const rendering = parts[0]?.renderings[0]
    const isRight = formOf
      ? headword === formOf.toLowerCase()
      : shortGlossOf(entry?.t ?? '') === rendering &&
        definitionsByPos(entry!)[0]?.definitions[0] === rendering
    if (!isRight) wrong.push(word)
  }
  expect(wrong).toEqual([])
})

test.each([
  ['run', 'core. 跑'],
  ['went', 'v. 去'],
  ['running', 'core. 跑'],
  ['evening', 'n. 晚上'],
  ['mean', 'core. 意思是'],
  ['believably', 'adv. 可信地'],
  ['don’t', 'abbr. do not 的缩写'],
])('the primary entry of "%s" begins with "%s"', (word, firstLine) => {
  const { entry } = lookupEntries(prepareQueries(database), word)
  expect(entry?.t?.split('\n')[0]).toBe(firstLine)
})

test('a fuzzy search can read all headwords of every letter', () => {
  const [[largest] = []] = database.query(
    "SELECT count(*) AS n FROM entries WHERE word NOT LIKE '% %' GROUP BY substr(word, 1, 1) ORDER BY n DESC",
  )
  expect(largest).toBeLessThan(20_000)
})

test('the same content gives the same bytes, and the smallest change another size', async () => {
  const sqlite = await loadNodeSqlite()
  const write = (t: string) => Buffer.from(smallDictionary(sqlite, [{ word: 'new', t }]))
  expect(write('新').equals(write('新'))).toBe(true)
  expect(write('新').length).not.toBe(write('旧').length)
})
