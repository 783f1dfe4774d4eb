/*
 * Draws a count of reviews per day as an SVG grid with seven rows and one column a week, under a
 * caption with the totals. layOutHeatmap decides the column and row of a day, and the component
 * turns them into pixels with the shared sizes. The weekday names stand in an SVG of their own,
 * beside the one that scrolls, so they keep their place. Both use the same top offset and row
 * step, which keeps names and cells in line.
 */
import { formatCount } from '../../utils/text/formatCount'
import {
  HEATMAP_CELL,
  HEATMAP_GRID_HEIGHT,
  HEATMAP_LABEL_WIDTH,
  HEATMAP_STEP,
  HEATMAP_TOP,
  HEATMAP_WEEKDAY_LABELS,
  type HeatmapDay,
  heatColor,
  layOutHeatmap,
} from './heatmap'

/**
 * Row 0 is Sunday, so these are 一, 三 and 五.
 */
const LABELLED_ROWS = [1, 3, 5]
const HEIGHT = HEATMAP_TOP + HEATMAP_GRID_HEIGHT

/** One cell a day, coloured by its reviews; the latest weeks are in view first. */
export function ReviewHeatmap({ data }: { data: readonly HeatmapDay[] }) {
  // Past this point there is at least one day; Math.max of an empty list would be -Infinity.
  if (data.length === 0) return <p className="stats-empty">暂无复习记录</p>
  const counts = data.map(({ count }) => count)
  const total = counts.reduce((sum, count) => sum + count, 0)
  // This is 0 when no day has a review. heatColor answers a count of 0 before it divides, so that
  // case needs no check here.
  const largest = Math.max(...counts)
  const { cells, months, weeks } = layOutHeatmap(data)
  // For 27 weeks this is 15 * 27 + 4 = 409. The last cell ends at 26 * 15 + 12 = 402.
  const width = HEATMAP_STEP * weeks + 4
  return (
    <>
      <p className="stats-caption num">
        总计 {formatCount(total)} 次复习 · 活跃 {counts.filter(Boolean).length} 天
      </p>
      <div className="stats-heatmap">
        <svg width={HEATMAP_LABEL_WIDTH} height={HEIGHT} aria-hidden="true">
          {LABELLED_ROWS.map((row) => (
            <text key={row} y={HEATMAP_TOP + row * HEATMAP_STEP + HEATMAP_CELL - 2}>
              {HEATMAP_WEEKDAY_LABELS[row]}
            </text>
          ))}
        </svg>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll to earlier weeks */}
        <div className="stats-heatmap-weeks" tabIndex={0} role="img" aria-label="每日复习次数">
          {/* The caption says enough: a screen reader would go through half a year of days. */}
          <svg width={width} height={HEIGHT} aria-hidden="true">
            {months.map(({ date, column, label }) => (
              <text key={date} x={column * HEATMAP_STEP} y={HEATMAP_TOP - 4}>
                {label}
              </text>
            ))}
            {cells.map(({ date, count, column, row }) => (
              <rect
                key={date}
                x={column * HEATMAP_STEP}
                y={HEATMAP_TOP + row * HEATMAP_STEP}
                width={HEATMAP_CELL}
                height={HEATMAP_CELL}
                rx={3}
                fill={heatColor(count, largest)}
              >
                <title>{`${date}: ${formatCount(count)} 次复习`}</title>
              </rect>
            ))}
          </svg>
        </div>
      </div>
    </>
  )
}
