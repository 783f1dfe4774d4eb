import { MINUTE_MS } from '../../utils/time/readingTime'

const SECOND_MS = 1000
const HOUR_MS = 60 * MINUTE_MS
const STEPS = [
  ...[5, 10, 15, 30].map((seconds) => seconds * SECOND_MS),
  ...[1, 2, 5, 10, 15, 30, 60, 120].map((minutes) => minutes * MINUTE_MS),
]
/** As many labels as fit beside the plot. */
const MOST_STEPS = 6

/** Places in the chart of the hours, which starts at 06:00, and the colour at each. */
const HOUR_COLOR_STOPS: [place: number, color: string][] = [
  [0, 'var(--star)'],
  [6, 'var(--amber)'],
  [12, 'var(--rose)'],
  [15, 'color-mix(in srgb, var(--rose) 60%, var(--violet))'],
  [18, 'var(--violet)'],
  [23, 'var(--violet-bg)'],
]

/** The value axis for bars up to `longestMs`, from 0 to the top of the plot. */
export function timeTicks(longestMs: number): number[] {
  if (longestMs <= 0) return [0, HOUR_MS / 2, HOUR_MS]
  // A month or a year can hold so many hours that even the largest step is multiplied.
  const largest = STEPS.at(-1)!
  const step =
    STEPS.find((step) => step * 4 >= longestMs) ??
    largest * Math.ceil(longestMs / (largest * MOST_STEPS))
  return Array.from({ length: Math.ceil(longestMs / step) + 1 }, (_, index) => index * step)
}

/** Such as "45s", "25m" or "1h30m". */
export function durationText(ms: number): string {
  if (ms <= 0) return '0'
  if (ms < MINUTE_MS) return `${Math.round(ms / SECOND_MS)}s`
  const hours = Math.floor(ms / HOUR_MS)
  const minutes = Math.floor((ms % HOUR_MS) / MINUTE_MS)
  return `${hours ? `${hours}h` : ''}${minutes ? `${minutes}m` : ''}`
}

/** From the morning's gold to the night's violet. */
export function hourColor(place: number): string {
  const next = HOUR_COLOR_STOPS.findIndex(([stop]) => stop >= place)
  const [to, later] = HOUR_COLOR_STOPS[next]!
  if (to === place) return later
  const [from, earlier] = HOUR_COLOR_STOPS[next - 1]!
  return `color-mix(in srgb, ${earlier} ${Math.round(((to - place) / (to - from)) * 100)}%, ${later})`
}
