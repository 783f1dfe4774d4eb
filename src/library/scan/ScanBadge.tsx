import type { CSSProperties } from 'react'
import type { BookFileFormat } from '../../db/books/bookFiles'
import { classNames } from '../../utils/classNames'
import './scanBadge.css'

export function ScanFormatBadge({ format }: { format: BookFileFormat | undefined }) {
  return <span className="scan-badge scan-format">{format?.toUpperCase() ?? '未知格式'}</span>
}

interface ScanBadgeProps {
  text: string
  /** Colours such as "var(--amber)". */
  color: string
  bg: string
  /** As wide as its column, so that badges in a list line up. */
  stretch?: boolean
}

/** What is known of a file found on the device, in a word. */
export function ScanBadge({ text, color, bg, stretch }: ScanBadgeProps) {
  const style: CSSProperties = { color, background: bg }
  return (
    <span className={classNames('scan-badge', stretch && 'is-stretched')} style={style}>
      {text}
    </span>
  )
}
