/*
 * Turns a range and a number of periods back from today into inclusive first and last day keys and
 * a title; weeks are worked out separately, from their Monday.
 */
import { addDays, dateKey, startOfWeek } from '../../utils/time/days'

export type ReadingRange = 'week' | 'month' | 'year' | 'all'

export interface ReadingPeriod {
  /** Day keys of the first and last day; empty when everything counts. */
  from: string
  to: string
  title: string
  /** Today belongs to it. */
  isCurrent: boolean
}

/** The period that lies `offset` weeks, months or years back. */
export function readingPeriodRange(range: ReadingRange, offset: number): ReadingPeriod {
  const now = new Date()
  const isCurrent = offset === 0
  if (range === 'all') return { from: '', to: '', title: '每年阅读', isCurrent: true }
  if (range === 'week') return weekPeriod(offset)
  if (range === 'year') {
    const year = now.getFullYear() - offset
    return { from: `${year}-01-01`, to: `${year}-12-31`, title: `${year}年`, isCurrent }
  }
  // Month numbers outside 0 to 11 roll into the neighbouring year: three back from January 2024 is
  // month -3, October 2023. Day 0 of the following month is the last day of this one.
  const first = new Date(now.getFullYear(), now.getMonth() - offset, 1)
  const last = new Date(first.getFullYear(), first.getMonth() + 1, 0)
  return {
    from: dateKey(first.getTime()),
    to: dateKey(last.getTime()),
    title: `${first.getFullYear()}年${first.getMonth() + 1}月`,
    isCurrent,
  }
}

function weekPeriod(offset: number): ReadingPeriod {
  const monday = new Date(addDays(startOfWeek(Date.now()), -7 * offset))
  const sunday = new Date(addDays(monday.getTime(), 6))
  // The Monday alone decides month and number, also when the week ends in the next month: the 7th
  // gives 1, the 8th gives 2.
  const weekOfMonth = Math.ceil(monday.getDate() / 7)
  const name =
    offset === 0 ? '本周' : `${monday.getFullYear()}年${monday.getMonth() + 1}月第${weekOfMonth}周`
  return {
    from: dateKey(monday.getTime()),
    to: dateKey(sunday.getTime()),
    title: `${name} ${formatMonthDay(monday)}-${formatMonthDay(sunday)}`,
    isCurrent: offset === 0,
  }
}

/** Such as "3/16". */
function formatMonthDay(date: Date): string {
  return `${date.getMonth() + 1}/${date.getDate()}`
}
