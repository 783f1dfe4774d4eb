/*
 * Checks where "back" leads from a given page: to the page it was opened from if that is a known
 * one inside the app, else to the parent, else to the fallback or nowhere. It also covers route
 * matching and the filter for return paths, on which such targets depend.
 */
import { expect, test } from 'vitest'
import { isSafeKnownPath, resolveBackTarget, safeReturnPath } from '../backTargets'
import { matchRoute } from '../routes'

test.each([
  ['where it was opened from', '/deck/5', '/decks', '/decks'],
  [
    'with the query of that page',
    '/bookstore/7',
    '/bookstore/list?view=all',
    '/bookstore/list?view=all',
  ],
  ['never to another site', '/deck/5', 'https://x.example/', '/decks'],
  ['never to another host', '/deck/5', '//x.example/', '/decks'],
  ['never to a page that does not exist', '/deck/5', '/nowhere', '/decks'],
  ['never in a circle', '/deck/5', '/deck/5?tab=2', '/decks'],
  ['to the parent with its id', '/deck/5/add', undefined, '/deck/5'],
  ['nowhere from a tab root', '/settings', undefined, null],
])('goes back %s', (_, pathname, from, target) => {
  expect(resolveBackTarget({ pathname, state: { from } })).toBe(target)
})

test('a tab root or an unknown page takes the fallback', () => {
  expect(resolveBackTarget({ pathname: '/nowhere', fallback: '/stats' })).toBe('/stats')
  // The fallback must be a known page too.
  expect(resolveBackTarget({ pathname: '/nowhere', fallback: '/elsewhere' })).toBeNull()
})

test('literal patterns win over parameters', () => {
  // `/bookstore/:id` would fit here as well, with "list" as the id.
  expect(matchRoute('/bookstore/list?view=all')?.route.path).toBe('/bookstore/list')
  expect(matchRoute('/bookstore/77')?.route.path).toBe('/bookstore/:id')
})

// The two checks differ: a local path may be returned without being a known page, as the first row
// shows.
test.each([
  ['/settings/../x', false, '/settings/../x'],
  ['/bookstore', true, '/bookstore'],
  ['/a\nb', false, null],
  ['//x.example', false, null],
  ['/x?to=http://y', false, null],
  [7, false, null],
])('%j as a return path', (value, known, returned) => {
  expect(isSafeKnownPath(value)).toBe(known)
  expect(safeReturnPath(value)).toBe(returned)
})
