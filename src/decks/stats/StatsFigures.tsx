/*
 * Small building blocks of the statistics page: a large figure, a pie chart with its legend, and a
 * row for the retention of one period. They keep no state and draw only what their props hold.
 * Retention comes in here as a fraction and becomes a percentage at the last moment.
 */
import type { CardDistribution, DayRetention } from '../../db/database'
import { PieChart } from '../../ui/charts/PieChart'
import { ProgressBar } from '../../ui/controls/Progress'
import { formatCount } from '../../utils/text/formatCount'
import { DECK_CARD_STATE_COLORS as COLORS } from '../cardState'

interface StatFigureProps {
  label: string
  value: string
  color: string
}

/** A large figure over its label; a longer text is set smaller. */
export function StatFigure({ label, value, color }: StatFigureProps) {
  // "85%" has three characters and gives 0, "100%" gives 1, and six characters or more give 2.
  const stepsSmaller = Number(value.length > 3) + Number(value.length > 5)
  return (
    <p className="stats-figure" data-smaller={stepsSmaller}>
      <b className="t-figure num" style={{ color }}>
        {value}
      </b>
      <span className="t-small muted">{label}</span>
    </p>
  )
}

export function CardDistributionChart({ counts }: { counts: CardDistribution }) {
  // Pie and legend are drawn from this one list, so their order and colours agree. The labels are
  // also the React keys and must stay distinct. The total below is read from counts and not added
  // up from the slices.
  const slices = [
    { label: '新卡', value: counts.newCount, color: COLORS.new },
    { label: '学习中', value: counts.learningCount, color: COLORS.learning },
    { label: '重新学习', value: counts.relearningCount, color: COLORS.relearning },
    { label: '年轻', value: counts.youngCount, color: COLORS.young },
    { label: '成熟', value: counts.matureCount, color: COLORS.mature },
    { label: '挂起', value: counts.suspendedCount, color: COLORS.suspended },
  ]
  return (
    <div className="stats-distribution num">
      <PieChart slices={slices} size={120} />
      <div>
        <ul>
          {slices.map(({ label, value, color }) => (
            <li key={label}>
              <i className="dot" style={{ color }} />
              {label} <b>{formatCount(value)}</b>
            </li>
          ))}
        </ul>
        <p className="muted">总计 {formatCount(counts.total)} 张</p>
      </div>
    </div>
  )
}

/**
 * Without reviews the bar and the percentage are left out, since 0% would look like a bad result.
 * The condition compares with 0 because React would print a bare 0.
 */
export function RetentionRow({ label, reviews, retention }: DayRetention & { label: string }) {
  return (
    <li className="stats-retention num">
      <span>{label}</span>
      <span className="muted">{formatCount(reviews)}</span>
      {reviews > 0 && (
        <>
          <ProgressBar thick value={retention} tone={retentionColor(retention)} />
          <b>{Math.round(retention * 100)}%</b>
        </>
      )}
    </li>
  )
}

/**
 * Both limits belong to the better colour: 0.8 is emerald and 0.6 is amber. The value isn't
 * rounded first, so 0.796 is amber although the row shows 80%.
 */
function retentionColor(retention: number): string {
  if (retention >= 0.8) return 'var(--emerald)'
  return retention >= 0.6 ? 'var(--amber)' : 'var(--rose)'
}
