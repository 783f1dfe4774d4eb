/*
 * Turns times and day keys into labels in the device's local time zone. The longer formats are put
 * together from the shorter ones, so a change to the clock or month-and-day format shows in them
 * too. Labels that depend on today read the clock at each call.
 */
import { dateKey, daysBetween } from './days'

/** Such as "3月5日". */
export function monthAndDay(date: Date): string {
  return `${date.getMonth() + 1}月${date.getDate()}日`
}

export function todayLabel(): string {
  return monthAndDay(new Date())
}

/** The date of a day key; any other text stays as it is. */
export function formatDateKeyLabel(key: string): string {
  // Without a match both parts are undefined and the key is returned; `Number` turns "03" into 3.
  const [, month, day] = /^\d{4}-(\d{2})-(\d{2})$/.exec(key) ?? []
  return month && day ? `${Number(month)}月${Number(day)}日` : key
}

export function formatDayLabel(time: number): string {
  // Counts midnights, not hours: 23:50 seen at 00:10 is already yesterday. A future day is
  // negative and gets its date.
  const daysAgo = daysBetween(time, Date.now())
  if (daysAgo === 0) return '今天'
  return daysAgo === 1 ? '昨天' : monthAndDay(new Date(time))
}

/** Such as "2024年3月5日". */
export function formatChineseDate(time: number): string {
  const date = new Date(time)
  return `${date.getFullYear()}年${monthAndDay(date)}`
}

/** Such as "09:07". */
export function formatClockTime(time: number): string {
  const date = new Date(time)
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(':')
}

/** Such as "2024年3月5日 09:07". */
export function formatFullDateTime(time: number): string {
  return `${formatChineseDate(time)} ${formatClockTime(time)}`
}

/** Such as "2024-03-05 09:07". */
export function formatDateTimeMinutes(time: number): string {
  return `${dateKey(time)} ${formatClockTime(time)}`
}

/** Such as "2024-03-05 09:07:03". */
export function formatTimestamp(time: number): string {
  const seconds = twoDigits(new Date(time).getSeconds())
  return `${formatDateTimeMinutes(time)}:${seconds}`
}

export function formatStudyMinutes(seconds: number): string {
  // Rounding before the split keeps the rest below 60: 7170 seconds become 120 minutes, so "2 小时".
  const minutes = Math.round(seconds / 60)
  if (minutes < 1) return '1 分钟以下'
  if (minutes <= 60) return `${minutes} 分钟`
  const hours = `${Math.floor(minutes / 60)} 小时`
  const rest = minutes % 60
  return rest > 0 ? `${hours} ${rest} 分钟` : hours
}

function twoDigits(part: number): string {
  return String(part).padStart(2, '0')
}
