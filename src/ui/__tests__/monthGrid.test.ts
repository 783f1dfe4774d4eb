/*
 * Checks the size and the ends of the calendar grid, and which swipes turn the month.
 */
import { expect, test } from 'vitest'
import { buildMonthGrid, monthsSwiped } from '../monthGrid'

// Months count from 0. February 2021 begins on a Monday and has 28 days, so it needs no
// neighbouring days.
test.each([
  ['neighbouring days fill the weeks', 2024, 1, 35, '1/29', '3/3'],
  ['a month of four whole weeks', 2021, 1, 28, '2/1', '2/28'],
  ['a month that touches six weeks, up to the new year', 2023, 11, 35, '11/27', '12/31'],
  ['a month that begins on a Sunday', 2024, 8, 42, '8/26', '10/6'],
])('%s', (_, year, month, length, first, last) => {
  const cells = buildMonthGrid(year, month)
  const dayOf = (date: Date) => `${date.getMonth() + 1}/${date.getDate()}`
  expect([cells.length, dayOf(cells[0]!.date), dayOf(cells.at(-1)!.date)]).toEqual([
    length,
    first,
    last,
  ])
  // Day 0 of the next month is the last of this one: 29 for February 2024.
  expect(cells.filter(({ inMonth }) => inMonth).map(({ day }) => day)).toEqual(
    Array.from({ length: new Date(year, month + 1, 0).getDate() }, (_, index) => index + 1),
  )
})

test.each([
  [-80, 50, 1],
  [80, -50, -1],
  [-70, 50, 0],
  [-60, 0, 0],
])('a swipe by %d and %d px turns %d months', (x, y, months) => {
  expect(monthsSwiped(x, y)).toBe(months)
})
