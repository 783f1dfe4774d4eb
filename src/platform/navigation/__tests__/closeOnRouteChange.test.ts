/*
 * Checks when a route change closes an import sheet, each row altering one field of a move that
 * would close it.
 */
import { expect, test } from 'vitest'
import { shouldCloseOnRouteChange } from '../closeOnRouteChange'

test.each([
  ['closes when the user moves on', {}, true],
  ['survives the move that its own file causes', { lastExternalNotifyAt: 4300 }, false],
  ['closes again after that', { lastExternalNotifyAt: 4200 }, true],
  ['stays on a change of query', { nextPath: '/' }, false],
  ['stays while it is switched off', { enabled: false }, false],
])('an import sheet %s', (_, change, closes) => {
  // With `now` at 5000, a notice 700 earlier keeps the sheet open and one 800 earlier does not.
  const move = { prevPath: '/', nextPath: '/settings', enabled: true, lastExternalNotifyAt: 0 }
  expect(shouldCloseOnRouteChange({ ...move, now: 5000, ...change })).toBe(closes)
})
