/*
 * Turns archive figures and dates into the Chinese texts of the reading archive. Durations pass
 * through durationParts, which returns parts for callers that style number and unit apart, while
 * formatHoursMinutesZh joins the same parts into one string. Functions with relative wording take
 * the current time as an argument, so their results can be tested with a fixed clock.
 */
import { formatBookSize } from '../../../db/books/bookFiles'
import { type Book, type BookAnalysis, type BookArchive, bookFormatOf } from '../../../db/database'
import { factLine } from '../../../utils/text/factLine'
import { formatCount } from '../../../utils/text/formatCount'
import { daysBetween } from '../../../utils/time/days'
import { readingTimeParts } from '../../../utils/time/readingTime'

export interface Quantity {
  /** Read as "不到", less than the value. */
  isLess?: boolean
  value: number
  unit: string
}

export type ReadingDay = BookArchive['dailyEntries'][number]

export interface ReadingMonth {
  /** Such as "2024-03". */
  key: string
  totalMs: number
  days: ReadingDay[]
}

export function durationParts(ms: number): Quantity[] {
  return readingTimeParts(ms).map(({ unit, ...part }) => ({
    ...part,
    unit: unit === 'hrs' ? '时' : '分',
  }))
}

/** Such as "2 时 5 分". */
export function formatHoursMinutesZh(ms: number): string {
  return durationParts(ms)
    .map(({ isLess, value, unit }) => `${isLess ? '不到 ' : ''}${value} ${unit}`)
    .join(' ')
}

/** Months and their days keep the order of the input. */
export function groupDaysByMonth(days: ReadingDay[]): ReadingMonth[] {
  // A Map returns its entries in insertion order, so a month stands where its first day stood,
  // even if the days of two months are mixed.
  const months = new Map<string, ReadingMonth>()
  for (const day of days) {
    // Cuts "2025-01-07" to "2025-01", which requires zero-padded date keys.
    const key = day.dateKey.slice(0, 7)
    const month = months.get(key) ?? { key, totalMs: 0, days: [] }
    month.totalMs += day.totalMs
    month.days.push(day)
    months.set(key, month)
  }
  return [...months.values()]
}

/**
 * The year is left out when it is the current one: in January 2025, "2025-01" gives 1月 but
 * "2024-12" gives 2024年12月. Number drops the leading zero.
 */
export function monthLabel({ key }: ReadingMonth, now: number): string {
  const [year, month] = key.split('-').map(Number)
  return year === new Date(now).getFullYear() ? `${month}月` : `${year}年${month}月`
}

export function daysAgoOfDateKey(key: string, now: number): number {
  // With a time of day the date is read as local, without one as UTC.
  return daysBetween(Date.parse(`${key}T12:00`), now)
}

export function dayLabelOfDateKey(key: string, now: number): string {
  // Only indexes 0 and 1 hit the list; any other result falls through to the day of the month, so
  // "2024-12-05" gives 5日.
  return ['今天', '昨天'][daysAgoOfDateKey(key, now)] ?? `${Number(key.slice(8))}日`
}

export function relativeDayLabel(time: number, now: number): string {
  // A time of 0 means there is no known moment, and would otherwise be counted from 1970.
  if (!time) return ''
  // A time after now, as when the device clock was set back, is treated as today.
  const daysAgo = Math.max(0, daysBetween(time, now))
  return ['今天', '昨天'][daysAgo] ?? `${daysAgo} 天前`
}

/** Such as "EPUB · 24 章 · 8,112 个不同单词 · 1.3 MB · 3 月 5 日导入". */
export function bookMetaLine(book: Book, analysis: BookAnalysis | undefined): string {
  // For an addedAt of 0 this is a date in 1970 or just before it, but the last part below is then
  // 0 and is not printed. The counts work the same way: a missing or zero count gives a falsy part
  // instead of a text such as 0 章.
  const added = new Date(book.addedAt)
  return factLine(
    bookFormatOf(book).toUpperCase(),
    analysis?.sectionCount && `${formatCount(analysis.sectionCount)} 章`,
    analysis?.uniqueLemmaCount && `${formatCount(analysis.uniqueLemmaCount)} 个不同单词`,
    book.size > 0 && formatBookSize(book.size),
    book.addedAt && `${added.getMonth() + 1} 月 ${added.getDate()} 日导入`,
  )
}
