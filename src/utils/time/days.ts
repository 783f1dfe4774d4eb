export const DAY_MS = 86_400_000

/** The local midnight that begins the day of a time. */
export function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0)
}

/** The same local clock time some calendar days later, also across a clock change. */
export function addDays(time: number, days: number): number {
  const date = new Date(time)
  return date.setDate(date.getDate() + days)
}

/** The local midnight that begins the Monday of a time's week. */
export function startOfWeek(time: number): number {
  const daysSinceMonday = (new Date(time).getDay() + 6) % 7
  return startOfDay(addDays(time, -daysSinceMonday))
}

/** Calendar days from one time to another; rounding evens out the days of a clock change. */
export function daysBetween(from: number, to: number): number {
  return Math.round((startOfDay(to) - startOfDay(from)) / DAY_MS)
}

/** The local date of a time, such as "2024-03-05". */
export function dateKey(time: number): string {
  const date = new Date(time)
  const month = String(date.getMonth() + 1).padStart(2, '0')
  const day = String(date.getDate()).padStart(2, '0')
  return `${String(date.getFullYear()).padStart(4, '0')}-${month}-${day}`
}

/** Differs after a journey, when days that were counted before no longer begin at local midnight. */
export function zoneStamp(): number {
  return new Date().getTimezoneOffset()
}

export function previousDateKey(time: number): string {
  return dateKey(addDays(time, -1))
}
