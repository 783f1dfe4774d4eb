/*
 * Checks the newest schema on an empty device and the shelf copy derived from a book. The
 * in-memory IndexedDB is imported first so that it exists when the database module loads.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { type Book, db, type NewRecord, shelfBookOf } from '../database'

test('a device without a database gets every table, empty', async () => {
  const counts = await Promise.all(db.tables.map((table) => table.count()))
  expect(counts).toEqual(Array(27).fill(0))
  expect(db.verno).toBe(57)
})

const book: NewRecord<Book> = {
  id: 4,
  title: 'Emma',
  author: 'Jane Austen',
  coverUrl: 'data:full',
  coverThumbnail: '',
  filename: 'emma.epub',
  data: new Blob(),
  size: 0,
  addedAt: 1,
}

// Each row overrides fields of the book above. Spreading copies undefined as well, so the last row
// really removes id 4 instead of keeping it.
test.each<[string, Partial<Book>, object | null]>([
  ['an empty thumbnail counts as missing', {}, { id: 4, cover: 'data:full', deletedAt: 0 }],
  ['the thumbnail comes first', { coverThumbnail: 'data:small' }, { cover: 'data:small' }],
  ['a daily article has no place on the shelf', { source: 'article' }, null],
  ['nor has a book that was never stored', { id: undefined }, null],
])('shelf copy: %s', (_, changes, expected) => {
  const entry = shelfBookOf({ ...book, ...changes })
  if (expected) expect(entry).toMatchObject(expected)
  else expect(entry).toBeNull()
})
