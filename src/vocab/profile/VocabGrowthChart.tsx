/*
 * Plots the monthly totals as an SVG line over a filled area, with chips below for the words added
 * in up to six of the latest months. Totals are scaled between their own minimum and maximum, so
 * the axis does not start at 0. The months must arrive oldest first, because both the line and the
 * chips take theirs from the end of the list.
 */
import { formatCount } from '../../utils/text/formatCount'
import type { MonthlyGrowth } from '../known/wordStatus'

const GROWTH_CHART_WIDTH = 340
const GROWTH_CHART_HEIGHT = 200
/**
 * The margins hold the labels: values to the left, months below.
 */
const PLOT = { left: 48, right: GROWTH_CHART_WIDTH - 16, top: 16, bottom: GROWTH_CHART_HEIGHT - 32 }

/** The known words over the last twelve months in which reviews added some. */
export function VocabGrowthChart({ months }: { months: MonthlyGrowth[] }) {
  // A single month would also make the x positions below divide by zero.
  if (months.length < 2) {
    return <p className="vprofile-no-growth t-sub muted">数据不足，需要至少 2 个月的学习记录</p>
  }
  const shown = months.slice(-12)
  const totals = shown.map(({ total }) => total)
  const min = Math.min(...totals)
  // Equal totals would give a range of 0; with 1 instead, the line runs flat along the bottom.
  const range = Math.max(...totals) - min || 1
  // SVG's y grows downwards, so the smallest total lands on 168 and the largest on 16.
  const yOf = (total: number) => PLOT.bottom - ((total - min) / range) * (PLOT.bottom - PLOT.top)
  const points = shown.map(({ month, total }, i) => ({
    month,
    x: PLOT.left + (i / (shown.length - 1)) * (PLOT.right - PLOT.left),
    y: yOf(total),
  }))
  const line = points.map(({ x, y }) => `${x},${y}`).join(' ')
  // A range of 90 gives lines at 0, 30, 60 and 90 above the minimum. A range of 1 rounds to 0, 0,
  // 1 and 1, and the set drops the repeats, which would also clash as keys.
  const gridValues = new Set([0, 1, 2, 3].map((step) => min + Math.round((range / 3) * step)))
  const labelStep = monthsPerLabel(shown.length)

  return (
    <>
      <svg
        className="vprofile-growth num"
        viewBox={`0 0 ${GROWTH_CHART_WIDTH} ${GROWTH_CHART_HEIGHT}`}
        role="img"
        aria-label={shown.map(({ month, total }) => `${month}：${formatCount(total)}`).join('，')}
      >
        {[...gridValues].map((value) => (
          <g key={value} transform={`translate(0 ${yOf(value)})`}>
            <line x1={PLOT.left} x2={PLOT.right} />
            <text x={PLOT.left - 8} textAnchor="end" dominantBaseline="middle">
              {formatCount(value)}
            </text>
          </g>
        ))}
        <polygon points={`${PLOT.left},${PLOT.bottom} ${line} ${PLOT.right},${PLOT.bottom}`} />
        <polyline points={line} />
        {points.map(({ month, x, y }, i) => (
          <g key={month}>
            <circle cx={x} cy={y} r={3} />
            {i % labelStep === 0 && (
              <text x={x} y={PLOT.bottom + 20} textAnchor="middle">
                {monthNumber(month)}
              </text>
            )}
          </g>
        ))}
      </svg>
      <ul className="vprofile-chips">
        {shown.slice(-6).map(({ month, added }) => (
          <li key={month} className="pill">
            {monthNumber(month)} <b>+{added}</b>
          </li>
        ))}
      </ul>
    </>
  )
}

/**
 * Keeps the axis to at most six labels: 9 months with a step of 2 give five, 12 with a step of 3
 * give four.
 */
function monthsPerLabel(monthCount: number): number {
  if (monthCount <= 6) return 1
  return monthCount <= 9 ? 2 : 3
}

function monthNumber(month: string): string {
  return month.slice(-2)
}
