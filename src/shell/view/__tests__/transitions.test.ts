/*
 * Pins the transition chosen for pairs of paths.
 */
import { expect, test } from 'vitest'
import { transitionKind } from '../transitions'

// Direction matters: "/bookshelf" to "/epub/9" gives "fade-immersive", the way back "zoom-out".
// Equal paths give "none".
test.each([
  ['/', '/bookshelf', 'none'],
  ['/', '/staging', 'zoom-in'],
  ['/decks', '/deck/3', 'fade'],
  ['/deck/3', '/deck/3/add', 'zoom-in'],
  ['/settings/backups', '/settings/data', 'zoom-out'],
  ['/bookshelf', '/epub/9', 'fade-immersive'],
  ['/epub/9', '/bookshelf', 'zoom-out'],
  ['/staging', '/word-link/4', 'none'],
  ['/', '/migrate', 'zoom-in'],
  ['/bookstore/list', '/bookstore/7', 'zoom-in'],
  ['/bookstore/list', '/bookstore/list', 'none'],
])('from %s to %s: %s', (from, to, kind) => {
  expect(transitionKind(from, to)).toBe(kind)
})
