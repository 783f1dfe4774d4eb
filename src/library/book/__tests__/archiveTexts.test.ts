/*
 * Checks the archive's text helpers against a fixed moment, so the expected labels stay the same
 * whatever day the tests run on.
 */
import { expect, test } from 'vitest'
import type { Book, BookAnalysis } from '../../../db/database'
import {
  bookMetaLine,
  dayLabelOfDateKey,
  formatHoursMinutesZh,
  groupDaysByMonth,
  monthLabel,
} from '../archive/archiveTexts'

/**
 * Half past midnight, local time. Noon of 6 January lies only 12.5 hours back but must still read
 * as yesterday, so counting elapsed 24-hour spans instead of calendar days would fail here.
 */
const now = new Date(2025, 0, 7, 0, 30).getTime()

test('reading days are listed by month, across the turn of the year', () => {
  const days = [
    { dateKey: '2025-01-07', totalMs: 3_600_000 },
    { dateKey: '2025-01-06', totalMs: 300_000 },
    { dateKey: '2024-12-05', totalMs: 30_000 },
  ]
  const lines = groupDaysByMonth(days).map((month) => [
    monthLabel(month, now),
    formatHoursMinutesZh(month.totalMs),
    ...month.days.map(({ dateKey }) => dayLabelOfDateKey(dateKey, now)),
  ])
  // January adds up to 3,900,000 ms, which is 65 minutes or 1 时 5 分.
  expect(lines).toEqual([
    ['1月', '1 时 5 分', '今天', '昨天'],
    ['2024年12月', '不到 1 分', '5日'],
  ])
})

test('the meta line leaves out what is not known', () => {
  const analysis = { sectionCount: 24, uniqueLemmaCount: 8112 } as BookAnalysis
  expect(bookMetaLine({ size: 1_048_576, addedAt: now } as Book, analysis)).toBe(
    'EPUB · 24 章 · 8,112 个不同单词 · 1.0 MB · 1 月 7 日导入',
  )
  expect(bookMetaLine({ size: 900, addedAt: 0, format: 'txt' } as Book, undefined)).toBe(
    'TXT · 1 KB',
  )
})
