import type { ReactNode } from 'react'
import './charts.css'

interface StatsSectionProps {
  title?: string
  /** Stands at the right of the title. */
  aside?: ReactNode
  children: ReactNode
}

/** One card of a statistics page; consecutive ones keep their own distance. */
export function StatsSection({ title, aside, children }: StatsSectionProps) {
  return (
    <section className="card chart-section" aria-label={title}>
      {title && (
        <header>
          <h2>{title}</h2>
          {aside}
        </header>
      )}
      {children}
    </section>
  )
}
