const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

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
