/*
 * Checks how catalog books are found and ordered: by a typed query, by how well their level fits
 * the user, and by hand-made collections. Results are compared as a string of ids, so order counts
 * as much as content.
 */
import { expect, test } from 'vitest'
import { catalogBook } from '../../../../tests/fixtures/catalog'
import type { CatalogBook } from '../catalogFiles'
import { searchCatalog } from '../catalogSearch'
import { joinCurationsWithBooks, parseCurations } from '../curations'
import { pickDiscoverBooks, sortByFit } from '../fitOrder'

const idsOf = (books: CatalogBook[]) => books.map(({ id }) => id).join(' ')

/**
 * Listed so that rank and list order differ: 'emma' must bring the exact title first, then the
 * longer title, then the author, the reverse of their order here.
 */
const BOOKS = [
  catalogBook('letters', { title: 'Letters', author: 'Emma Lazarus' }),
  catalogBook('more', { title: 'Emma and Others' }),
  catalogBook('emma', { title: 'Emma', author: 'Jane Austen' }),
  catalogBook('pride', { title: 'Pride and Prejudice', author: 'Jane Austen' }),
  catalogBook('gatsby', { title: 'The Great Gatsby' }),
  catalogBook('cafe', { title: 'Zoë’s Café' }),
]

test.each([
  ['emma', 'emma more letters'],
  ['austen', 'emma pride'],
  ['gatsy', 'gatsby'],
  ['pride prej', 'pride'],
  ['pride prejudise', 'pride'],
  ['prode prejudise', ''],
  ["ZOE'S CAFE", 'cafe'],
  ['the of', ''],
  [' ', idsOf(BOOKS)],
])('"%s" finds "%s"', (query, found) => {
  // One misspelt word of two is forgiven, two are not. Common words alone find nothing, while a
  // blank query returns the whole list.
  expect(idsOf(searchCatalog(BOOKS, query))).toBe(found)
})

test('the right level comes first, then harder, easier, hard and unknown; picks spread', () => {
  // 95 and 97 both count as the right level, where the shorter book goes first. 'unknown' has no
  // entry.
  const coverage = new Map(Object.entries({ hard: 88, easy: 99, next: 91, long: 95, short: 97 }))
  const books = ['unknown', ...coverage.keys()].map((id) =>
    catalogBook(id, {
      wordCount: id === 'long' ? 9 : 1,
      category: id === 'hard' ? '诗歌' : '戏剧',
    }),
  )
  expect(idsOf(sortByFit(books, coverage, 'fit'))).toBe('short long next easy hard unknown')
  // 'hard' comes second despite its 88, as it is the one book of another category.
  expect(idsOf(pickDiscoverBooks(books, coverage, 3))).toBe('short hard long')
})

test('a collection keeps its order and loses only what is malformed or not in the catalog', () => {
  const listed = (...ids: unknown[]) => ids.map((id) => ({ id }))
  const curations = parseCurations({
    curations: [
      null,
      { id: 'gone', title: '', books: listed('missing') },
      { id: 'kept', title: '', books: [null, ...listed('pride', '', 'missing', 'emma')] },
    ],
  })
  // 'gone' is left without books and disappears. 'kept' puts pride before emma, against their
  // order in BOOKS.
  const collections = joinCurationsWithBooks(curations, BOOKS)
  expect(collections.map(({ books }) => idsOf(books))).toEqual(['pride emma'])
})
