import { DAY_MS as DAY, daysBetween } from './days'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

/** The largest unit that has passed at least once counts. */
const UNITS: [length: number, name: string][] = [
  [365 * DAY, '年'],
  [30 * DAY, '个月'],
  [7 * DAY, '周'],
  [DAY, '天'],
  [HOUR, '小时'],
  [MINUTE, '分钟'],
]

/** How long ago something happened, such as "3 天前". */
export function relativeTimeText(time: number, now = Date.now()): string {
  const passed = now - time
  const unit = UNITS.find(([length]) => passed >= length)
  return unit ? `${Math.floor(passed / unit[0])} ${unit[1]}前` : '刚刚'
}

/** How long ago a card was reviewed, such as "3天前"; after a month the date. */
export function formatRelativeTime(time: number | null | undefined, now = Date.now()): string {
  if (!time) return '无记录'
  if (now - time < DAY) return relativeTimeText(time, now).replace(' ', '')
  const days = daysBetween(time, now)
  if (days <= 1) return '昨天'
  if (days < 30) return relativeTimeText(now - days * DAY, now).replace(' ', '')
  const date = new Date(time)
  return `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}`
}
