/*
 * Draws a part of speech as a coloured badge whose text and colours come from `pos`; `label` only
 * fills the tooltip.
 */
import type { CSSProperties } from 'react'
import { posBadgeColor } from '../../utils/text/posBadgeColor'
import { posText } from '../../utils/text/posText'

export function PosTag({ pos, label }: { pos: string; label?: string }) {
  const { bg, fg } = posBadgeColor(pos)
  return (
    <span
      className="badge lookup-pos"
      title={label}
      style={{ background: bg, '--tone': fg } as CSSProperties}
    >
      {posText(pos)}
    </span>
  )
}
