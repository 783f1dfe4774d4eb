import { posBadgeColor } from '../utils/posBadgeColor'

/** A part of speech in its colours; a dash for none. */
export function PosBadge({ pos }: { pos: string }) {
  const { bg, fg } = posBadgeColor(pos)
  // The bare hue is too pale to read on a light ground.
  const color = `color-mix(in srgb, ${fg} 50%, var(--text))`
  return (
    <span className="badge" style={{ flex: 'none', background: bg, color }}>
      {pos || '—'}
    </span>
  )
}
