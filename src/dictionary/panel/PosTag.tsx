import type { CSSProperties } from 'react'
import { posBadgeColor } from '../../utils/posBadgeColor'

/** Groups of senses that are no part of speech, so their tags would tell a learner nothing. */
const NAMED_IN_CHINESE = ['core.', 'other']

export function PosTag({ pos, label }: { pos: string; label?: string }) {
  const { bg, fg } = posBadgeColor(pos)
  return (
    <span
      className="badge lookup-pos"
      title={label}
      style={{ background: bg, '--tone': fg } as CSSProperties}
    >
      {NAMED_IN_CHINESE.includes(pos) ? label : pos}
    </span>
  )
}
