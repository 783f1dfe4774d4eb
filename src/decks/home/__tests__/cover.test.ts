/*
 * Checks the calculations behind the home's cover without rendering anything: hues of names and
 * pictures, the deck to show and the totals, the start button's wording, and where a released
 * cover comes to rest.
 */
import { expect, test } from 'vitest'
import type { Deck } from '../../../db/records'
import { deckCoverHue } from '../../../utils/coverHue'
import { releaseVelocity, settleCollapsed } from '../collapsePhysics'
import { activeTotals, coverDeckOf, homeStartButtonState } from '../homeDeck'
import { dominantHue } from '../sampleCoverHue'

test('a name keeps its hue', () => {
  expect(['abc', '', undefined].map(deckCoverHue)).toEqual([210, 185, 185])
})

/**
 * Flat RGBA bytes of `count` equal, opaque pixels.
 */
const pixels = (count: number, ...rgb: number[]) =>
  Array(count)
    .fill([...rgb, 255])
    .flat()

// Hues are averaged around the circle: 300 pixels near 10° and 100 near 350° give 5°, where a
// plain mean would give 95°.
test.each([
  ['red and yellow', [...pixels(288, 255, 0, 0), ...pixels(288, 255, 255, 0)], 30],
  ['reds on both sides of 0°', [...pixels(300, 255, 42, 0), ...pixels(100, 255, 0, 42)], 5],
  ['a speck of colour on grey', [...pixels(10, 0, 0, 255), ...pixels(566, 90, 90, 90)], null],
])('the dominant hue of %s', (_, bytes, hue) => {
  expect(dominantHue(bytes)).toBe(hue)
})

test('the cover shows one book with cards waiting, the counts are those of all books', () => {
  const decks = [9, 7, 5, 3].map(
    (id): Deck => ({ id, name: `Book ${id}`, description: '', source: 'book', createdAt: 0 }),
  )
  // Deck 7 alone has new cards and gets the cover, while the 3 due cards are the 2 of deck 3 and
  // the 1 of deck 9.
  const state = {
    decks,
    dueCounts: new Map([
      [3, 2],
      [9, 1],
    ]),
    cardCounts: new Map([[7, { newCount: 4, learnCount: 0, reviewCount: 0, totalCount: 4 }]]),
    activeWordbook: null,
  }
  expect(coverDeckOf(state, '2025-01-01')?.id).toBe(7)
  expect(activeTotals(state)).toMatchObject({ due: 3, newCount: 4 })
})

test.each([
  [0, 0, 0, '暂无卡片', true],
  [3, 2, 9, '开始学习 · 先复习 3 张', false],
  [3, 0, 9, '开始学习 · 复习 3 张', false],
  [0, 2, 9, '开始学习 · 学新卡', false],
  [0, 0, 9, '今日无待学卡片', true],
])('%i due and %i new of %i cards', (due, newCount, total, label, disabled) => {
  expect(homeStartButtonState({ hasDeck: true, due, newCount, total })).toMatchObject({
    label,
    disabled,
  })
})

// Half of the 248 pixels is 124. A speed of 1 adds 99 pixels, so 30 becomes 129 and opens the
// cover, while -200 becomes -101 and leaves it open.
test.each([
  ['past half the way opens the cover', true, 130, 0, false],
  ['short of half the way falls back', true, 120, 0, true],
  ['a flick adds to the way', true, 30, 1, false],
  ['a flick back takes from it', false, -200, 1, false],
  ['past half the way up shuts it', false, -125, 0, true],
])('%s', (_, wasCollapsed, distance, speed, collapsed) => {
  expect(settleCollapsed(wasCollapsed, distance, 248, speed)).toBe(collapsed)
})

test('the release speed is that of the last moments', () => {
  // Samples are 50 ms apart, and only the last 100 ms count: 100 pixels in 100 ms give 1, where
  // the whole movement would give 0.5.
  const samples = [0, 0, 0, 50, 100].map((y, step) => ({ y, time: step * 50 }))
  expect([releaseVelocity(samples), releaseVelocity(samples.slice(-1))]).toEqual([1, 0])
})
