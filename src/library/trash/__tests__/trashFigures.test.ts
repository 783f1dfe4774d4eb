/*
 * Pins the wording of the trash figures at their edges.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '../../../utils/time/days'
import { trashRemainingLabel, trashSummary } from '../trashFigures'

test('a dropped file takes no room', () => {
  // Two of the three files count: 2 × 2 MB makes 4.0 MB.
  const books = [false, true, false].map((fileDropped) => ({ size: 2_097_152, fileDropped }))
  expect(trashSummary(books, 0)).toBe('共 3 本 · 占用 4.0 MB · 不自动清理')
})

// Half a day left is rounded up to one.
test.each([
  [29.5, '剩 1 天'],
  [30, '即将清理'],
])('after %d of 30 days: %s', (days, label) => {
  expect(trashRemainingLabel(0, 30, days * DAY_MS)).toBe(label)
})
