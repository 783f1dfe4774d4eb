import { addDays, daysBetween, startOfWeek } from '../utils/time/days'

export interface CalendarCell {
  /** Day of the month. */
  day: number
  /** False for the days of the neighbouring months that fill the first and last week. */
  inMonth: boolean
  date: Date
}

export interface CalendarMonth {
  year: number
  /** 0 to 11. */
  month: number
}

/** Weeks start on Monday. */
export const WEEKDAY_LABELS = ['一', '二', '三', '四', '五', '六', '日'] as const

/** In pixels. */
const CALENDAR_SWIPE_THRESHOLD = 60

export function monthOf(time: number): CalendarMonth {
  const date = new Date(time)
  return { year: date.getFullYear(), month: date.getMonth() }
}

export function shiftMonth({ year, month }: CalendarMonth, months: number): CalendarMonth {
  return monthOf(new Date(year, month + months, 1).getTime())
}

/** From the local midnight that begins a month, 0 to 11, to the one that ends it. */
export function monthRange(year: number, month: number): { start: number; end: number } {
  return {
    start: new Date(year, month, 1).getTime(),
    end: new Date(year, month + 1, 1).getTime(),
  }
}

/** The days of the whole weeks that a month touches. */
export function buildMonthGrid(year: number, month: number): CalendarCell[] {
  const { start, end } = monthRange(year, month)
  const daysBefore = daysBetween(startOfWeek(start), start)
  const weeks = Math.ceil((daysBefore + daysBetween(start, end)) / 7)
  return Array.from({ length: weeks * 7 }, (_, index) => {
    const date = new Date(year, month, 1 - daysBefore + index)
    return { day: date.getDate(), inMonth: date.getMonth() === month, date }
  })
}

/** The days of a time's week. */
export function buildWeekStrip(time: number): CalendarCell[] {
  return Array.from({ length: 7 }, (_, index) => {
    const date = new Date(addDays(startOfWeek(time), index))
    return { day: date.getDate(), inMonth: date.getMonth() === monthOf(time).month, date }
  })
}

/** How many months a swipe over the calendar turns it: 1, -1, or 0 when it was no clear swipe. */
export function monthsSwiped(distanceX: number, distanceY: number): -1 | 0 | 1 {
  const length = Math.abs(distanceX)
  if (length <= CALENDAR_SWIPE_THRESHOLD || length <= 1.5 * Math.abs(distanceY)) return 0
  return distanceX < 0 ? 1 : -1
}
