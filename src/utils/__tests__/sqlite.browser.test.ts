/*
 * Tests reading and writing databases as bytes in a real browser.
 */
import { expect, test } from 'vitest'
import { loadSqlite } from '../sqlite'

test('values survive a round trip through a file, also one marked for a write-ahead log', async () => {
  const sqlite = await loadSqlite()
  // Includes an integer beyond 32 bits, an empty text, a control character, a blob and null.
  const values = [1_700_000_000_123, -1.5, '', '苹\u001f果', new Uint8Array([0, 255]), null]
  const written = sqlite.openBytes()
  written.query('CREATE TABLE t (a INTEGER, b, c, d, e, f)')
  written.query('INSERT INTO t VALUES (?, ?, ?, ?, ?, ?)', ...values)
  // Sets bytes 18 and 19, the header's format versions, to 2, which marks write-ahead logging.
  const bytes = written.toBytes().fill(2, 18, 20)
  written.close()

  const read = sqlite.openBytes(bytes)
  expect(read.query('SELECT * FROM t')).toEqual([values])
  expect(() => read.prepare('SELECT * FROM missing')).toThrow('no such table')
  read.close()
})

test('bytes that are no database fail at the first statement', async () => {
  // Opening succeeds; only the query notices the content.
  const database = (await loadSqlite()).openBytes(new Uint8Array(4096).fill(7))
  expect(() => database.query('SELECT * FROM t')).toThrow('not a database')
})
