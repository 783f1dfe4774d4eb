/*
 * Pins the colours and column positions that card states, the heatmap and the forecast chart
 * resolve to, mostly at the edges of their ranges.
 */
import { expect, test } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { CardType, MATURITY_SECS } from '../../db/records'
import { cardStateColor, deckCardStateColor } from '../cardState'
import { forecastBarColor, forecastIndexAt } from '../stats/forecastBars'
import { heatColor } from '../stats/heatmap'

test('a suspended card looks suspended in its deck only', () => {
  const card = makeCard({ id: 1, type: CardType.Review, interval: MATURITY_SECS, nextReviewAt: -1 })
  expect([cardStateColor(card), deckCardStateColor(card)]).toEqual([
    '--card-mature',
    'var(--card-suspended)',
  ])
  // With a due time of 5 in place of -1, the same card is mature again.
  expect(deckCardStateColor({ ...card, nextReviewAt: 5 })).toBe('var(--card-mature)')
  expect(cardStateColor({ ...card, interval: MATURITY_SECS - 1 })).toBe('--card-young')
})

test('charts find their colours and columns', () => {
  expect([0, 1, 4, 10].map((count) => heatColor(count, 10))).toEqual(
    [0, 2, 3, 4].map((step) => `var(--heat-${step})`),
  )
  expect([1, 2, 7, 8].map(forecastBarColor)).toEqual(
    ['tomorrow', 'future', 'day7', 'future'].map((name) => `var(--bar-${name})`),
  )
  // Offsets beyond either end are held to the first and last of 30 columns; column 1 gives way to
  // 2 between 74 and 76.
  expect([-9, 74, 76, 9999].map((offset) => forecastIndexAt(offset, 30))).toEqual([0, 1, 2, 29])
  expect(forecastIndexAt(76, 0)).toBe(0)
})
