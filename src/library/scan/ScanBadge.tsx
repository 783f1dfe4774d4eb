import type { CSSProperties } from 'react'
import { classNames } from '../../utils/classNames'
import type { BookFileFormat } from '../import/bookFiles'
import './scanBadge.css'

const BOOK_FORMAT_LABELS = { epub: 'EPUB', txt: 'TXT', mobi: 'MOBI', pdf: 'PDF' } as const

function bookFormatLabel(format?: BookFileFormat | null): string {
  return format ? BOOK_FORMAT_LABELS[format] : '未知格式'
}

export function ScanFormatBadge({ format }: { format?: BookFileFormat | null }) {
  return <span className="scan-badge scan-format">{bookFormatLabel(format)}</span>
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
