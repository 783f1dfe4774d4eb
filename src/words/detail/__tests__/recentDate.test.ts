/*
 * Checks the relative wording and the recent-date rule on the same ages, including a time in the
 * future.
 */
import { expect, test } from 'vitest'
import { dateKey } from '../../../utils/time/days'
import { relativeTimeText } from '../../../utils/time/relativeTime'
import { formatRecentDate } from '../recentDate'

const hour = 3_600_000
const now = Date.now()

test.each([
  [-hour, '刚刚'],
  [59_000, '刚刚'],
  [61_000, '1 分钟前'],
  [23.9 * hour, '23 小时前'],
  [167 * hour, '6 天前'],
  [8 * 24 * hour, '1 周前'],
  [31 * 24 * hour, '1 个月前'],
  [400 * 24 * hour, '1 年前'],
])('%i ms ago reads %s', (ago, text) => {
  expect(relativeTimeText(now - ago, now)).toBe(text)
  // The limit is 168 hours: 167 still reads as days ago, while eight days becomes a date key.
  const isRecent = ago < 7 * 24 * hour
  expect(formatRecentDate(now - ago, now)).toBe(isRecent ? text : dateKey(now - ago))
})
