import { clamp } from '../../utils/clamp'

/** The bars of the next seven days; sizes in pixels. */
export const WEEK_BAR_AREA_HEIGHT = 82
export const WEEK_BAR_LABEL_GAP = 2
export const WEEK_GRID_GAP = 6
export const WEEK_BAR_WIDTH = 26

/** The strip of thirty days that scrolls sideways. */
export const FORECAST_LAYOUT = { column: 44, gap: 6, step: 50 }
export const FORECAST_HEIGHT = 240
export const FORECAST_TRACK_HEIGHT = 162
export const FORECAST_BAR_MAX = 90
export const FORECAST_BAR_WIDTH = 26

/** Scrolling has ended when nothing moves for this long; then the day in the middle is chosen. */
export const FORECAST_SNAP_DELAY_MS = 150

/** The panel with the cards of one day. */
export const DAY_PANEL_ROW_HEIGHT = 68
export const DAY_PANEL_VIRTUALIZE_THRESHOLD = 80

/** By the distance of a day from today. */
const FORECAST_BAR_COLORS: Readonly<Record<number, string>> = {
  1: 'var(--bar-tomorrow)',
  2: 'var(--bar-future)',
  3: 'var(--bar-day3)',
  4: 'var(--bar-day4)',
  5: 'var(--bar-day5)',
  6: 'var(--bar-day6)',
  7: 'var(--bar-day7)',
}

export function forecastBarColor(day: number): string {
  return FORECAST_BAR_COLORS[day] ?? 'var(--bar-future)'
}

/** Lets the first and the last column reach the middle of the strip. */
export function forecastSidePadding(width: number): number {
  return Math.max(0, (width - FORECAST_LAYOUT.column) / 2)
}

export function forecastOffsetOf(index: number): number {
  return index * FORECAST_LAYOUT.step
}

/** The column in the middle of the strip when it is scrolled so far. */
export function forecastIndexAt(offset: number, columns: number): number {
  return clamp(Math.round(offset / FORECAST_LAYOUT.step), 0, Math.max(0, columns - 1))
}
