/*
 * Steps through the page cache's limits on size and age with a fake clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { peekDeckCards, putDeckCards } from '../deckCardsCache'

afterEach(() => vi.useRealTimers())

test('three decks are kept, each for less than a minute', () => {
  vi.useFakeTimers()
  const kept = () => [1, 2, 3, 4].filter((deckId) => peekDeckCards(deckId))
  for (const deckId of [1, 2, 3, 1, 4]) {
    vi.advanceTimersByTime(1)
    putDeckCards(deckId, { cards: [], hasMore: false, lastId: null })
  }
  // Writing deck 1 again leaves deck 2 the oldest, so deck 4 pushes it out.
  expect(kept()).toEqual([1, 3, 4])
  // Deck 4 is now 59,999 ms old; deck 1, written 1 ms earlier, has reached 60,000 and is too old.
  vi.advanceTimersByTime(59_999)
  expect(kept()).toEqual([4])
})
