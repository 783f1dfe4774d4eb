/*
 * Draws the corrections to the baseline as a row of bars, followed by a legend of chips. The
 * counters become labelled entries in a fixed order, and both lists render from the same filtered
 * result, the chips leaving out every zero. Bar heights follow a square root, which keeps small
 * counts visible beside large ones.
 */
import type { CSSProperties } from 'react'
import { ChartBar } from '../../ui/charts/ChartBar'
import { formatCount } from '../../utils/text/formatCount'
import type { VocabularyCounts } from '../known/wordStatus'

/**
 * The value stays positive even for a loss; isNegative adds the minus sign and the hatching. The
 * label is also the React key, so it must be unique.
 */
interface Source {
  label: string
  color: string
  value: number
  /** Takes words away. */
  isNegative?: boolean
  /** Left out while its value is 0. */
  isOptional?: boolean
}

const PROFILE_SOURCE_COLORS = {
  relearning: '#FFAB40',
  newMastered: '#7ED3F7',
  readingConfirmed: '#34C759',
  readingRecognized: '#9B8AFB',
  readingPenalty: '#FF6B6B',
  spotCheckConfirmed: '#5B8DEF',
  spotCheckCorrected: '#E05C7A',
}

/**
 * The delays add up along the row: the first bar starts after 100 ms, the third after 260 ms.
 */
const GROW_DELAY_MS = 100
const GROW_STAGGER_MS = 80

/** One bar for each kind of evidence that has corrected the test's baseline. */
export function VocabCompositionChart({ counts }: { counts: VocabularyCounts }) {
  // Entries that are not optional stay at 0, where they get a stub of height 4.
  const sources = sourcesOf(counts).filter(({ value, isOptional }) => value > 0 || !isOptional)
  // Losses do not set the scale, so a loss above the largest gain is capped at full height. The
  // floor of 1 prevents a division by zero. With a max of 100, a value of 25 has the root 0.5 and
  // a height of 12 + 54 = 66.
  const max = Math.max(1, ...sources.map(({ value, isNegative }) => (isNegative ? 0 : value)))
  return (
    <>
      <ul className="vprofile-bars">
        {sources.map(({ label, color, value, isNegative }, i) => (
          <li key={label}>
            <b className="t-small num">
              {isNegative && '-'}
              {formatCount(value)}
            </b>
            <ChartBar
              width={24}
              height={value > 0 ? 12 + 108 * Math.min(1, Math.sqrt(value / max)) : 4}
              color={color}
              hatched={isNegative ? 1 : 0}
              style={{ animationDelay: `${GROW_DELAY_MS + i * GROW_STAGGER_MS}ms` }}
            />
            <span className="t-note muted">
              {label.slice(0, 2)}
              <wbr />
              {label.slice(2)}
            </span>
          </li>
        ))}
      </ul>
      <ul className="vprofile-chips" aria-hidden="true">
        {sources
          .filter(({ value }) => value > 0)
          .map(({ label, color, value }) => (
            <li key={label} className="pill">
              <i className="dot" style={{ '--tone': color } as CSSProperties} />
              {label} {formatCount(value)}
            </li>
          ))}
      </ul>
    </>
  )
}

/**
 * Both again and reMastered words go into the first entry, since each of them was failed at some
 * time. The words still on default have no bar.
 */
function sourcesOf(counts: VocabularyCounts): Source[] {
  const colors = PROFILE_SOURCE_COLORS
  const loss = { isNegative: true, isOptional: true }
  return [
    { label: '再认学习中', color: colors.relearning, value: counts.againWords + counts.reMastered },
    { label: '新增掌握', color: colors.newMastered, value: counts.newMastered },
    { label: '阅读确认', color: colors.readingConfirmed, value: counts.readingConfirmed },
    { label: '阅读识别', color: colors.readingRecognized, value: counts.readingRecognized },
    { label: '阅读扣减', color: colors.readingPenalty, value: counts.readingPenalty, ...loss },
    {
      label: '体检确认',
      color: colors.spotCheckConfirmed,
      value: counts.spotCheckConfirmed,
      isOptional: true,
    },
    {
      label: '体检修正',
      color: colors.spotCheckCorrected,
      value: counts.spotCheckCorrected,
      ...loss,
    },
  ]
}
