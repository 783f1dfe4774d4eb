import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { lookupEntries } from '../../../src/dictionary/worker/lookup'
import { prepareQueries } from '../../../src/dictionary/worker/queries'
import type { SqliteDatabase } from '../../../src/utils/sqlite'
import { smallDictionary } from '../../../tests/fixtures/dictionary'
import { loadNodeSqlite } from '../../nodeSqlite'
import { DICTIONARY_FOLDER, prepareDictionaries } from '../../prepare.mjs'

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

test.each([
  ['run', 'core. 跑'],
  ['went', 'core. 去'],
  ['running', 'core. 跑'],
  ['evening', 'n. 晚间'],
  ['mean', 'core. 意思是'],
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
