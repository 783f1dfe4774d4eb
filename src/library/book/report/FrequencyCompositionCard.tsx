/*
 * Shows which frequency tiers a book's words fall into, as a ring chart beside a list. Empty tiers
 * are dropped once, before both. The ring sums the remaining token counts and lays the segments
 * end to end, turning each pair of angles into an SVG path.
 */
import { useState } from 'react'
import { formatCount } from '../../../utils/text/formatCount'
import type { BaseBookAnalysis, TierShare } from '../../../vocab/bookAnalysisCache'
import { TIER_COLOR_VARS } from '../../../vocab/cocaFrequency'
import './reportCards.css'

/**
 * Units of the viewBox: the ring reaches 66 from the centre at 86, which leaves a margin of 20 on
 * each side.
 */
const SIZE = 172
const CENTRE = SIZE / 2
const OUTER = 66
const INNER = 44
const FULL_TURN = 2 * Math.PI

export function FrequencyCompositionCard({ report }: { report: BaseBookAnalysis }) {
  // One switch for the whole list, so a tap on any figure changes all rows between counts and
  // percentages.
  const [showsPercentages, setShowsPercentages] = useState(false)
  const tiers = report.freqTierDistribution.filter(({ tokenCount }) => tokenCount > 0)
  return (
    <section className="card book-card">
      <h3>词频构成</h3>
      <p className="t-small muted">生僻词占全书总词数的比例越高，读起来就越费劲</p>
      <div className="frequency-mix">
        <Donut tiers={tiers} advanced={`${report.vocabDifficulty.advancedTokenPct.toFixed(0)}%`} />
        <ul>
          {tiers
            .toSorted((a, b) => b.percentage - a.percentage)
            .map(({ tierIndex, label, tokenCount, percentage }) => (
              <li key={tierIndex}>
                <i className="dot" style={{ color: TIER_COLOR_VARS[tierIndex] }} />
                {label}
                <button type="button" onClick={() => setShowsPercentages(!showsPercentages)}>
                  {showsPercentages ? `${percentage.toFixed(0)}%` : formatCount(tokenCount)}
                </button>
              </li>
            ))}
        </ul>
      </div>
    </section>
  )
}

function Donut({ tiers, advanced }: { tiers: TierShare[]; advanced: string }) {
  const total = tiers.reduce((sum, { tokenCount }) => sum + tokenCount, 0)
  // Carries the end of one segment over as the start of the next. Counts of 300 and 100 give 0 to
  // 1.5π, then 1.5π to 2π.
  let angle = 0
  return (
    <svg viewBox={`0 0 ${SIZE} ${SIZE}`} role="img" aria-label={`生僻词 ${advanced}`}>
      {tiers.map(({ tierIndex, tokenCount }) => {
        const start = angle
        angle += (tokenCount / total) * FULL_TURN
        return (
          <path key={tierIndex} d={segmentPath(start, angle)} fill={TIER_COLOR_VARS[tierIndex]} />
        )
      })}
      <text x={CENTRE} y={CENTRE + 2}>
        {advanced}
      </text>
      <text x={CENTRE} y={CENTRE + 20}>
        生僻词
      </text>
    </svg>
  )
}

/** Angles run clockwise from the top. */
function segmentPath(start: number, end: number): string {
  // Angle 0 on the outer radius gives `86 20`, the top; a quarter turn gives `152 86`, the right.
  const point = (radius: number, angle: number) =>
    `${CENTRE + radius * Math.sin(angle)} ${CENTRE - radius * Math.cos(angle)}`
  const arc = (radius: number, from: number, to: number) => {
    // Two arcs of one radius join the same points, so SVG must be told to take the longer one past
    // half a turn.
    const isLarge = Math.abs(to - from) > Math.PI
    return `A${radius} ${radius} 0 ${Number(isLarge)} ${Number(to > from)} ${point(radius, to)}`
  }
  // The tolerance lets a sum that rounding left just short of a full turn count as a whole ring.
  if (end - start < FULL_TURN - 0.001) {
    // Out along the outer edge, across to the inner one, and back along it to close the shape.
    return `M${point(OUTER, start)}${arc(OUTER, start, end)}L${point(INNER, end)}${arc(INNER, end, start)}Z`
  }
  // An arc whose ends meet is not drawn; the inner circle runs backwards to leave the hole.
  const circle = (radius: number, half: number) =>
    `M${point(radius, 0)}${arc(radius, 0, half)}${arc(radius, half, 2 * half)}Z`
  return circle(OUTER, Math.PI) + circle(INNER, -Math.PI)
}
