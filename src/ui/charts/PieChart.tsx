/*
 * Draws values as shares of a circle, each slice starting at the angle where the one before ended.
 * Values of zero or less are dropped first; if none remain, a placeholder of the same size is
 * shown.
 */
import { formatCount } from '../../utils/text/formatCount'
import './charts.css'

interface PieSlice {
  /**
   * Also the React key, so labels must differ within a chart.
   */
  label: string
  value: number
  color: string
}

const FULL_TURN = 2 * Math.PI

/** Slices run clockwise from twelve o'clock. */
export function PieChart({ slices, size = 200 }: { slices: readonly PieSlice[]; size?: number }) {
  const shown = slices.filter(({ value }) => value > 0)
  const total = shown.reduce((sum, { value }) => sum + value, 0)
  if (total === 0) {
    return (
      <p className="chart-pie chart-pie-empty" style={{ width: size, height: size }}>
        暂无数据
      </p>
    )
  }
  const radius = size / 2 - 8
  let angle = 0
  return (
    <svg
      className="chart-pie"
      width={size}
      height={size}
      viewBox={`${-size / 2} ${-size / 2} ${size} ${size}`}
      role="img"
      aria-label={shown.map(({ label, value }) => `${label} ${formatCount(value)}`).join('，')}
    >
      {shown.map(({ label, value, color }) => {
        const start = angle
        angle += (value / total) * FULL_TURN
        // An arc whose ends meet is not drawn at all.
        return angle - start >= FULL_TURN - 0.001 ? (
          <circle key={label} r={radius} fill={color} />
        ) : (
          <path key={label} d={sectorPath(radius, start, angle)} fill={color} />
        )
      })}
    </svg>
  )
}

function sectorPath(radius: number, start: number, end: number): string {
  // SVG's y axis points down, hence the minus. With radius 92, angle 0 is the top at 0 -92, and a
  // quarter turn leads to the right at 92 0.
  const pointAt = (angle: number) => `${radius * Math.sin(angle)} ${-radius * Math.cos(angle)}`
  // A slice beyond half a turn needs the longer arc: 75% spans about 4.71, more than π.
  const isLarge = Number(end - start > Math.PI)
  return `M0 0L${pointAt(start)}A${radius} ${radius} 0 ${isLarge} 1 ${pointAt(end)}Z`
}
