/*
 * Checks how the route store cuts a path out of a URL, when it tells its subscribers of a change,
 * and what it does with navigation while no navigator is registered.
 */
import { expect, test, vi } from 'vitest'
import {
  getCurrentPath,
  navigateTo,
  pathOfUrl,
  registerNavigator,
  setRoute,
  subscribeRoute,
} from '../routeStore'
import { ROUTES } from '../routes'

test.each([
  ['http://x/#/deck/5?x=1#frag', '/deck/5'],
  ['http://x/#', '/'],
  ['http://x/#?a=1', '/'],
  ['http://x/', ''],
])('the first path of %s', (url, path) => {
  expect(pathOfUrl(url)).toBe(path)
})

test('listeners hear a new state object, not the same one, and may leave while called', () => {
  const state = { word: 1 }
  const heard: string[] = []
  const leave = subscribeRoute(() => {
    heard.push(`first ${getCurrentPath()}`)
    leave()
  })
  const leaveSecond = subscribeRoute(() => heard.push(`second ${getCurrentPath()}`))
  setRoute('/decks', state)
  // Same path and same object, so nothing is emitted; the copy below differs by identity and
  // reaches only the second listener.
  setRoute('/decks', state)
  setRoute('/decks', { ...state })
  leaveSecond()
  expect(heard).toEqual(['first /decks', 'second /decks', 'second /decks'])
})

test('navigation from anywhere waits for no router', () => {
  const navigate = vi.fn()
  // Dropped rather than queued: registering a navigator afterwards does not replay it.
  navigateTo('/a')
  registerNavigator(navigate)
  navigateTo(ROUTES.bookstoreCategory('a&b'), { replace: true })
  registerNavigator(null)
  navigateTo('/c')
  expect(navigate.mock.calls).toEqual([
    ['/bookstore/list?view=category&id=a%26b', { replace: true }],
  ])
})
