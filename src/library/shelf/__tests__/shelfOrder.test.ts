/*
 * Checks the tabs' filter and order and the choice of the recent book against one small set of
 * fixtures.
 */
import { expect, test } from 'vitest'
import type { ShelfBook } from '../../../db/database'
import { booksOfTab, findRecentBook } from '../shelfOrder'

/**
 * Books 3 and 4 were never opened, so both count as 0 and the later addedAt puts 4 before 3.
 */
const books = [
  { id: 1, addedAt: 1, lastOpenedAt: 5 },
  { id: 2, addedAt: 2, lastOpenedAt: 9 },
  { id: 3, addedAt: 3 },
  { id: 4, addedAt: 4 },
] as ShelfBook[]
/**
 * 0.98 lies exactly on the finished limit and 0.979 just below it. Id 99 has the latest update but
 * no book, so it must not win.
 */
const progressMap = new Map([
  [1, { percentage: 0.98, chapterTitle: '', updatedAt: 7 }],
  [2, { percentage: 0.979, chapterTitle: '', updatedAt: 6 }],
  [99, { percentage: 0.5, chapterTitle: 'Not on the shelf', updatedAt: 8 }],
])

test.each([
  ['all', [2, 1, 4, 3]],
  ['reading', [2]],
  ['finished', [1]],
] as const)('the tab %s shows %j', (filter, ids) => {
  expect(booksOfTab(books, progressMap, filter).map(({ id }) => id)).toEqual(ids)
})

test('the recent book is the shelf book with the latest progress', () => {
  expect(findRecentBook(books, progressMap)?.book.id).toBe(1)
})
