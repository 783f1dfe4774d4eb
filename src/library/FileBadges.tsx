import type { CSSProperties } from 'react'
import { classNames } from '../utils/classNames'
import './fileBadges.css'

const BOOK_FORMAT_LABELS = { epub: 'EPUB', txt: 'TXT', mobi: 'MOBI', pdf: 'PDF' } as const

/** The formats of files that can be imported; a PDF becomes a text book. */
export type BookFileFormat = keyof typeof BOOK_FORMAT_LABELS

export function FormatBadge({ format }: { format?: BookFileFormat | null }) {
  return (
    <span className="file-badge file-format">
      {format ? BOOK_FORMAT_LABELS[format] : '未知格式'}
    </span>
  )
}

interface StatusPillProps {
  text: string
  /** Colours such as "var(--amber)". */
  color: string
  bg: string
  /** As wide as its column, so that pills in a list line up. */
  stretch?: boolean
}

export function StatusPill({ text, color, bg, stretch }: StatusPillProps) {
  const style: CSSProperties = { color, background: bg }
  return (
    <span className={classNames('file-badge', stretch && 'is-stretched')} style={style}>
      {text}
    </span>
  )
}
