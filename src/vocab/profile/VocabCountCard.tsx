/*
 * Shows the known words as a number that counts up, with a marker on a coloured scale, or an
 * invitation to take the test while there is no total. It holds no data of its own: the total
 * comes in as a prop, and both actions go back to the parent as callbacks.
 */
import type { CSSProperties } from 'react'
import { Button } from '../../ui/controls/Button'
import { clamp } from '../../utils/clamp'
import { formatCount } from '../../utils/text/formatCount'
import { useCountUp } from '../useCountUp'

interface VocabCountCardProps {
  /** Null before the first test. */
  totalKnown: number | null
  onTest: () => void
  onSpotCheck: () => void
}

const LEVEL_SCALE_COLORS = ['#2A9D8F', '#3AB5A7', '#4ECDC4', '#E9C46A', '#E07A3A', '#D64045']
/**
 * A vocabulary of this size or more puts the marker at the right end.
 */
const SCALE_END_WORDS = 60_000

export function VocabCountCard({ totalKnown, onTest, onSpotCheck }: VocabCountCardProps) {
  // Called ahead of the early return because React needs the same hooks in every render; null
  // counts as 0 until there is a total.
  const shown = useCountUp(totalKnown ?? 0, 1000, 0)
  if (totalKnown === null) {
    return (
      <section className="card state vprofile-empty">
        <span aria-hidden="true">📊</span>
        <h2>尚未建立词汇档案</h2>
        <p>测一次词汇量，看清你的词汇掌握情况</p>
        <Button variant="primary" onClick={onTest}>
          测一测词汇量
        </Button>
        <small className="t-small muted">约需 1 分钟</small>
      </section>
    )
  }
  return (
    <section className="card vprofile-count">
      <p className="vprofile-total num">{formatCount(shown)}</p>
      <p className="t-sub muted">words</p>
      <VocabLevelBar totalKnown={totalKnown} />
      <div className="vprofile-actions">
        <Button small variant="plain" onClick={onTest}>
          重新测试词汇量 →
        </Button>
        <Button small onClick={onSpotCheck}>
          词汇体检
        </Button>
      </div>
    </section>
  )
}

function VocabLevelBar({ totalKnown }: { totalKnown: number }) {
  // Hands the position to the stylesheet as a custom property, which the CSSProperties type does
  // not list, hence the cast.
  const style = { '--place': `${vocabScalePercent(totalKnown)}%` } as CSSProperties
  return (
    <div className="vprofile-level" style={style} aria-hidden="true">
      <i className="vprofile-marker" />
      <div className="vprofile-scale">
        {LEVEL_SCALE_COLORS.map((color) => (
          <i key={color} style={{ background: color }} />
        ))}
      </div>
      <p className="t-note muted">
        <span>Beginner</span>
        <span>Proficient</span>
      </p>
    </div>
  )
}

function vocabScalePercent(words: number): number {
  // The scale is logarithmic: 1 word is at 0%, 600 words are at about 58% and 6,000 at about 79%.
  // Raising 0 to 1 first avoids the logarithm of 0.
  return clamp((Math.log10(Math.max(1, words)) / Math.log10(SCALE_END_WORDS)) * 100, 0, 100)
}
