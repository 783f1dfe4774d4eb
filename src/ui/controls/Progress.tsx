import type { CSSProperties } from 'react'
import { clamp } from '../../utils/clamp'
import { classNames } from '../../utils/classNames'

interface ProgressBarProps {
  /** Share done, 0 to 1. */
  value: number
  label?: string
  thick?: boolean
  /** A colour variable such as "var(--emerald)"; the primary colour when not given. */
  tone?: string
}

export function ProgressBar({ value, label, thick, tone }: ProgressBarProps) {
  const percent = percentOf(value)
  const style = { '--value': `${percent}%`, '--tone': tone } as CSSProperties
  return (
    <div
      className={classNames('bar', thick && 'bar-6')}
      style={style}
      {...(label && {
        role: 'progressbar',
        'aria-label': label,
        'aria-valuenow': percent,
        'aria-valuemin': 0,
        'aria-valuemax': 100,
      })}
    >
      <i />
    </div>
  )
}

interface ProgressRingProps {
  value: number
  /** Outer size in pixels. */
  size: number
  stroke: number
  /** Of the line's middle. */
  radius?: number
  label: string
}

export function ProgressRing({
  value,
  size,
  stroke,
  radius = size / 2 - stroke - 1,
  label,
}: ProgressRingProps) {
  const centre = size / 2
  const length = 2 * Math.PI * radius
  const circle = { cx: centre, cy: centre, r: radius }
  return (
    <svg
      className="ring"
      width={size}
      height={size}
      viewBox={`0 0 ${size} ${size}`}
      strokeWidth={stroke}
      role="img"
      aria-label={label}
    >
      <circle {...circle} />
      <circle {...circle} strokeDasharray={`${(length * percentOf(value)) / 100} ${length}`} />
    </svg>
  )
}

/** For work without a known end; screens that load show a skeleton instead. */
export function Spinner({ label = '加载中' }: { label?: string }) {
  return <span className="spinner" role="status" aria-label={label} />
}

/** A share from 0 to 1 in whole percent; anything beyond is cut off. */
export function percentOf(share: number): number {
  return Math.round(clamp(share || 0, 0, 1) * 100)
}

/** A bar for work whose share done is unknown. */
export function BusyBar({ label }: { label: string }) {
  return (
    <span className="bar bar-busy" role="progressbar" aria-label={label}>
      <i />
    </span>
  )
}
