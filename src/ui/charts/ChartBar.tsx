import { type CSSProperties, useId } from 'react'
import { classNames } from '../../utils/classNames'
import './charts.css'

interface ChartBarProps {
  /** Pixels, or a CSS length such as "100%". */
  width: number | string
  height: number | string
  /** A CSS colour, usually a theme variable. */
  color: string
  /** The share from the bottom that is hatched, 0 to 1. */
  hatched?: number
  className?: string
  /** For opacity and for transitions of the height. */
  style?: CSSProperties
}

/** One bar of a bar chart. The chart lays its bars out and labels them in ordinary text. */
export function ChartBar({ width, height, color, hatched = 0, className, style }: ChartBarProps) {
  const hatchId = useId()
  return (
    <svg
      className={classNames('chart-bar', className)}
      style={{ width, height, ...style }}
      aria-hidden="true"
    >
      <rect width="100%" height="100%" fill={color} />
      {hatched > 0 && (
        <>
          <pattern
            id={hatchId}
            width="5"
            height="5"
            patternUnits="userSpaceOnUse"
            patternTransform="rotate(45)"
          >
            <rect className="chart-hatch" width="2" height="5" />
          </pattern>
          <rect
            y={`${(1 - hatched) * 100}%`}
            width="100%"
            height="100%"
            fill={`url(#${hatchId})`}
          />
        </>
      )}
    </svg>
  )
}
