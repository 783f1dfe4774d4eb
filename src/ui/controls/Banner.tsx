import type { ReactNode } from 'react'
import './banner.css'

interface BannerProps {
  tone: 'ok' | 'error' | 'warning'
  children: ReactNode
  /** Buttons at the right end. */
  actions?: ReactNode
}

/** A message that stands in the flow of a page. */
export function Banner({ tone, children, actions }: BannerProps) {
  return (
    <div className="banner" data-tone={tone} role={tone === 'error' ? 'alert' : 'status'}>
      <p>{children}</p>
      {actions}
    </div>
  )
}
