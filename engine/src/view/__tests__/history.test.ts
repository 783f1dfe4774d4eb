/*
 * Pins down how the history treats repeated places and steps at its ends, watching the states that
 * "popstate" hands out.
 */
import { expect, test } from 'vitest'
import { History, type ViewTarget } from '../history'

test('a jump after going back drops the places ahead', () => {
  const history = new History()
  const shown: ViewTarget[] = []
  history.addEventListener('popstate', (event) => {
    shown.push((event as CustomEvent<{ state: ViewTarget }>).detail.state)
  })
  // The repeated B adds no entry, so three steps back show B, then A, then nothing.
  for (const state of ['A', 'B', 'B', 'C']) history.pushState(state)
  history.back()
  history.back()
  history.back()
  history.pushState('D')
  expect(history.canGoForward).toBe(false)
  history.replaceState('E')
  history.back()
  history.forward()
  expect(shown).toEqual(['B', 'A', 'A', 'E'])
})

test.each([
  [0.5, false],
  [0, true],
])('the same fraction %f pushed twice adds two entries: %s', (fraction, twice) => {
  // Each push gets a new object, so only the fraction can make them equal.
  const history = new History()
  history.pushState({ fraction })
  history.pushState({ fraction })
  expect(history.canGoBack).toBe(twice)
})
