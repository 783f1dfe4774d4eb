import './charts.css'

/** A tiny trend line in the current text colour; nothing for fewer than two values. */
export function Sparkline({ values }: { values: readonly number[] }) {
  if (values.length < 2) return null
  const min = Math.min(...values)
  const range = Math.max(1, Math.max(...values) - min)
  const points = values.map((value, index) => {
    const x = 2 + (index / (values.length - 1)) * 40
    const y = 18 - ((value - min) / range) * 16
    return `${x.toFixed(1)} ${y.toFixed(1)}`
  })
  return (
    <svg className="chart-sparkline" viewBox="0 0 44 20" aria-hidden="true">
      <path d={`M${points.join('L')}`} />
    </svg>
  )
}
