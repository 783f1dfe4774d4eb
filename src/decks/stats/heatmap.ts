import { dayRange } from '../../db/database'

export interface HeatmapDay {
  /** Day key. */
  date: string
  count: number
}

/** The rows of the map. */
export const HEATMAP_WEEKDAY_LABELS = ['日', '一', '二', '三', '四', '五', '六']
const MONTH_LABELS = Array.from({ length: 12 }, (_, month) => `${month + 1}月`)

/** Sizes in pixels. */
export const HEATMAP_CELL = 12
const HEATMAP_GAP = 3
export const HEATMAP_STEP = HEATMAP_CELL + HEATMAP_GAP
export const HEATMAP_GRID_HEIGHT = 7 * HEATMAP_STEP - HEATMAP_GAP

/** Room for the names of the months and of the weekdays. */
export const HEATMAP_TOP = 14
export const HEATMAP_LABEL_WIDTH = 18

/** The colour of a day by its share of the busiest day. */
export function heatColor(count: number, largest: number): string {
  if (count === 0) return 'var(--heat-0)'
  const share = count / Math.max(largest, 1)
  if (share >= 0.66) return 'var(--heat-4)'
  return share >= 0.33 ? 'var(--heat-3)' : 'var(--heat-2)'
}

/**
 * Puts consecutive days into one column a week, Sunday at the top, and names the months, except one
 * that begins in the last column, where its name has no room.
 */
export function layOutHeatmap(days: readonly HeatmapDay[]) {
  const dateOf = ({ date }: HeatmapDay) => new Date(dayRange(date).start)
  const leading = days[0] ? dateOf(days[0]).getDay() : 0
  const cells = days.map((day, index) => ({
    ...day,
    column: Math.floor((leading + index) / 7),
    row: (leading + index) % 7,
  }))
  const weeks = Math.ceil((leading + days.length) / 7)
  const months = cells
    .filter((cell) => dateOf(cell).getDate() === 1 && cell.column < weeks - 1)
    .map((cell) => ({ ...cell, label: MONTH_LABELS[dateOf(cell).getMonth()] }))
  return { cells, months, weeks }
}
