/*
 * Pins the exact wording of the Chinese time labels and the calendar counting beneath them. Inputs
 * are built as local dates, because the functions read local clock fields. The last test switches
 * the process to another time zone.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import {
  formatDateKeyLabel,
  formatDayLabel,
  formatFullDateTime,
  formatStudyMinutes,
  formatTimestamp,
} from '../dateText'
import { addDays, daysBetween, previousDateKey } from '../days'
import { formatRelativeTime } from '../relativeTime'

const zone = process.env.TZ
afterEach(() => {
  process.env.TZ = zone
})

const SECOND = 1000
const HOUR = 3600 * SECOND
const DAY = 24 * HOUR

// An hour in the future reaches no unit, so it reads like the present. 29 days are still weeks,
// floor(29 / 7) = 4, and the 30th day switches to a date.
test.each([
  [0, '刚刚'],
  [-HOUR, '刚刚'],
  [59_999, '刚刚'],
  [60_000, '1分钟前'],
  [DAY - 1, '23小时前'],
  [DAY, '昨天'],
  // Late in the evening, two dates ago.
  [1.6 * DAY, '2天前'],
  [2 * DAY, '2天前'],
  [7 * DAY, '1周前'],
  [29 * DAY, '4周前'],
  [30 * DAY, '2024/1/5'],
])('%i ms ago is %s', (passed, text) => {
  // Months count from 0, so this is noon on 4 February; 1.6 days earlier is 21:36 on 2 February.
  const now = new Date(2024, 1, 4, 12).getTime()
  expect(formatRelativeTime(now - passed, now)).toBe(text)
})

// Minutes are rounded first: 3630 seconds are 60.5 minutes, hence 61.
test.each([
  [29, '1 分钟以下'],
  [30, '1 分钟'],
  [3600, '60 分钟'],
  [3630, '1 小时 1 分钟'],
  [7200, '2 小时'],
])('%i seconds of study read %s', (seconds, text) => {
  expect(formatStudyMinutes(seconds)).toBe(text)
})

test('dates are written as the screens show them', () => {
  const time = new Date(2024, 2, 5, 9, 7, 3).getTime()
  expect(formatTimestamp(time)).toBe('2024-03-05 09:07:03')
  expect(formatFullDateTime(time)).toBe('2024年3月5日 09:07')
  expect(formatDateKeyLabel('2024-12-31')).toBe('12月31日')
  expect(formatDateKeyLabel('2024-1-5')).toBe('2024-1-5')
  const now = new Date('2024-05-10T12:00').getTime()
  // `formatDayLabel` takes no `now`, so the clock itself must be set.
  vi.setSystemTime(now)
  onTestFinished(() => void vi.useRealTimers())
  expect([0, -1].map((days) => formatDayLabel(addDays(now, days)))).toEqual(['今天', '昨天'])
  expect(formatRelativeTime(0)).toBe('无记录')
})

test('days are counted by the calendar, also when one has 23 hours', () => {
  // Berlin skips an hour on 31 March 2024; 23 / 24 of a day must still round to 1.
  process.env.TZ = 'Europe/Berlin'
  const at = (text: string) => new Date(text).getTime()
  expect(daysBetween(at('2024-03-30T23:50'), at('2024-03-31T00:10'))).toBe(1)
  expect(daysBetween(at('2024-03-31T00:10'), at('2024-04-01T00:00'))).toBe(1)
  expect(previousDateKey(at('2024-04-01T00:30'))).toBe('2024-03-31')
  expect(previousDateKey(at('2024-03-01T23:00'))).toBe('2024-02-29')
})
