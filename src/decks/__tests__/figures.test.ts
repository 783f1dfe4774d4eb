import { expect, test } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { CardType, MATURITY_SECS } from '../../db/records'
import { collapseHistory } from '../../reviews/reviewHistory'
import {
  type HardWordRankChange,
  parseHardWordBoard,
  summarizeBoardChanges,
} from '../../study/review/hardWordBoard'
import { makeUndoEntry } from '../../study/review/reviewUndo'
import { cardStateColor, deckCardStateColor } from '../cardState'
import { forecastBarColor, forecastIndexAt } from '../stats/forecastBars'
import { heatColor } from '../stats/heatmap'

test('a suspended card looks suspended in its deck only', () => {
  const card = makeCard({ id: 1, type: CardType.Review, interval: MATURITY_SECS, nextReviewAt: -1 })
  expect([cardStateColor(card), deckCardStateColor(card)]).toEqual([
    '--card-mature',
    'var(--card-suspended)',
  ])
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
  expect([-9, 74, 76, 9999].map((offset) => forecastIndexAt(offset, 30))).toEqual([0, 1, 2, 29])
  expect(forecastIndexAt(76, 0)).toBe(0)
})

test('a long history is cut at its beginning', () => {
  const reviews = Array.from({ length: 61 }, (_, index) => index + 1)
  expect(collapseHistory(reviews, false)).toEqual({ list: reviews.slice(1), collapsed: true })
  expect(collapseHistory(reviews, true).list).toHaveLength(61)
  expect(collapseHistory(reviews.slice(1), false).collapsed).toBe(false)
})

test('the board of hard words tells what has changed', () => {
  expect(parseHardWordBoard('{"date":"2024-03-05","ranks":{"7":1},"x":1}')).toEqual({
    date: '2024-03-05',
    ranks: { 7: 1 },
  })
  for (const damaged of [null, '{', '[]', '{"date":5,"ranks":{}}', '{"date":"x"}']) {
    expect(parseHardWordBoard(damaged)).toBeNull()
  }
  const changes = new Map<number, HardWordRankChange>([
    [1, { dir: 'up', amount: 2 }],
    [2, { dir: 'up', amount: 1 }],
    [3, { dir: 'new' }],
    [4, { dir: 'flat' }],
  ])
  const all = { up: 2, down: 0, added: 1, status: 'changed' }
  expect(summarizeBoardChanges(changes, [1, 2, 3, 4, 5])).toEqual(all)
  expect(summarizeBoardChanges(changes, [4, 5]).status).toBe('unchanged')
})

test('a card that goes round again comes back to its place', () => {
  const queue = [1, 2, 3].map((id) => makeCard({ id }))
  const entry = { indexBefore: 2, cardId: 3, dateKey: '2024-03-05' }
  expect(makeUndoEntry(queue, 2, 'again', '2024-03-05')).toMatchObject({
    ...entry,
    prefix: queue.slice(0, 2),
  })
  expect(makeUndoEntry(queue, 2, 'remember', '2024-03-05')).toMatchObject({ ...entry, prefix: [] })
  expect(makeUndoEntry(queue, 3, 'again', '2024-03-05')).toBeNull()
})
