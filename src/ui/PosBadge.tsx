import { posBadgeColor } from '../utils/text/posBadgeColor'
import { posText } from '../utils/text/posText'

/** A part of speech in its colours; a dash for none. */
export function PosBadge({ pos, text = posText(pos) }: { pos: string; text?: string }) {
  const { bg, fg } = posBadgeColor(pos)
  return (
    <span className="badge" style={{ flex: 'none', background: bg, color: fg }}>
      {text || '—'}
    </span>
  )
}
