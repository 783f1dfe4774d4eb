import { posBadgeColor } from '../utils/posBadgeColor'
import { posText } from '../utils/posText'

/** A part of speech in its colours; a dash for none. */
export function PosBadge({ pos, text = posText(pos) }: { pos: string; text?: string }) {
  const { bg, fg } = posBadgeColor(pos)
  return (
    <span className="badge" style={{ flex: 'none', background: bg, color: fg }}>
      {text || '—'}
    </span>
  )
}
