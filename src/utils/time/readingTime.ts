interface ReadingTimePart {
  /** Less than the value, which is then one minute. */
  isLess?: boolean
  value: number
  unit: 'hrs' | 'mins'
}

export const MINUTE_MS = 60_000

/** Whole hours and minutes; a part of 0 only where nothing was read. */
export function readingTimeParts(ms: number): ReadingTimePart[] {
  if (!(ms > 0)) return [{ value: 0, unit: 'mins' }]
  if (ms < MINUTE_MS) return [{ isLess: true, value: 1, unit: 'mins' }]
  const minutes = Math.floor(ms / MINUTE_MS)
  const parts: ReadingTimePart[] = [
    { value: Math.floor(minutes / 60), unit: 'hrs' },
    { value: minutes % 60, unit: 'mins' },
  ]
  return parts.filter(({ value }) => value > 0)
}

/** Such as "1 小时 5 分钟". */
export function formatReadingTime(ms: number): string {
  if (ms < MINUTE_MS) return '不到 1 分钟'
  return readingTimeParts(ms)
    .map(({ value, unit }) => `${value} ${unit === 'hrs' ? '小时' : '分钟'}`)
    .join(' ')
}
