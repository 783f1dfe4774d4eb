import type { CSSProperties, ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import './skeletons.css'

type Length = number | string

interface SkeletonBlockProps {
  w: Length
  h: Length
  /** Corner radius. */
  r?: Length
  className?: string
  style?: CSSProperties
}

/** One grey, softly pulsing box; every skeleton is laid out from these. */
export function SkeletonBlock({ w, h, r = 6, className, style }: SkeletonBlockProps) {
  return (
    <span
      className={classNames('skeleton', className)}
      style={{ width: w, height: h, borderRadius: r, ...style }}
    />
  )
}

/** The ground of a placeholder card. */
export const CARD_SURFACE_STYLE: CSSProperties = {
  background: 'var(--bg-secondary)',
  boxShadow: '0 2px 12px rgba(0,0,0,0.06)',
}

/** A ring that reads as a donut chart; `inset` is the ring's breadth. */
export function SkeletonRing({ size, inset }: { size: number; inset: number }) {
  return (
    <span className="skeleton sk-ring" style={{ width: size, height: size }}>
      <i style={{ inset }} />
    </span>
  )
}

interface GroupProps {
  gap?: Length
  className?: string
  style?: CSSProperties
  children: ReactNode
}

/** Blocks side by side. */
export function Across({ gap = 12, className, style, children }: GroupProps) {
  return (
    <span className={classNames('sk-across', className)} style={{ gap, ...style }}>
      {children}
    </span>
  )
}

/** Blocks one above the other. */
export function Down({ gap = 8, className, style, children }: GroupProps) {
  return (
    <span className={classNames('sk-down', className)} style={{ gap, ...style }}>
      {children}
    </span>
  )
}

/** What stands at the right end of a line. */
export function AtEnd({ children }: { children: ReactNode }) {
  return <span className="sk-end">{children}</span>
}

/** The body of a page below its bar, in the page's own column. */
export function SkeletonPage({ className, gap = 16, children }: GroupProps) {
  return (
    <div className={classNames('page-body sk-page', className)} aria-hidden="true">
      <div className="column sk-down" style={{ gap }}>
        {children}
      </div>
    </div>
  )
}

/** A card of the page; `flush` leaves the padding to its rows. */
export function SkeletonCard({
  flush,
  gap = 12,
  style,
  children,
}: GroupProps & { flush?: boolean }) {
  return (
    <div
      className={classNames('sk-card', 'sk-down', flush && 'sk-flush')}
      style={{ gap: flush ? 0 : gap, ...CARD_SURFACE_STYLE, ...style }}
    >
      {children}
    </div>
  )
}

/** The bar at the bottom with its main button or buttons. */
export function SkeletonDock({ count = 1, height = 48 }: { count?: number; height?: number }) {
  return (
    <div className="dock">
      <div className="sk-buttons" style={{ gridTemplateColumns: `repeat(${count}, 1fr)` }}>
        {repeat(count, (at) => (
          <SkeletonBlock key={at} w="100%" h={height} r="var(--radius-full)" />
        ))}
      </div>
    </div>
  )
}

export function repeat(count: number, draw: (at: number) => ReactNode): ReactNode[] {
  return Array.from({ length: count }, (_, at) => draw(at))
}
