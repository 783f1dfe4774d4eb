/*
 * Presents a finished test: the vocabulary total, the estimate with its interval, the tier reached
 * and the number of answers per level. Two notes depend on the data, a warning about guessing and
 * whether the result was saved. The figures come ready from `FinishedTest`; only the tier label
 * and the share of pseudoword hits are worked out here.
 */
import { Button } from '../../ui/controls/Button'
import { formatCount } from '../../utils/text/formatCount'
import { BEYOND_TIER, TIER_DISPLAY_NAMES } from '../tiers/tierIndex'
import type { FinishedTest } from './finishTest'
import { ANSWER_CHOICES } from './VocabTestQuestionCard'

interface VocabTestResultProps {
  test: FinishedTest
  backLabel: string
  onBack: () => void
  onRestart: () => void
}

/**
 * Inclusive: 3 hits among 6 pseudowords already bring up the warning. If none were presented, 0 /
 * 0 is NaN, the comparison is false and no warning appears.
 */
const GUESSING_FROM_SHARE = 0.5

export function VocabTestResult({ test, backLabel, onBack, onRestart }: VocabTestResultProps) {
  // `totalKnown` can be missing, in which case the headline falls back to the test's own estimate.
  const { result, tierResult, totalKnown, isSaved } = test
  const { estimateSize, levelDistribution, pseudowordHits, pseudowordPresented } = result
  const interval = result.ci95.map(formatCount).join(' – ')
  return (
    <section className="vtest-result">
      <span className="vtest-emblem" aria-hidden="true">
        🎉
      </span>
      <h2 className="t-lead">已掌握词汇量</h2>
      <p className="vtest-total num">{formatCount(totalKnown ?? estimateSize)}</p>
      <p className="t-sub muted num">
        基线 {formatCount(estimateSize)} · 参考区间: {interval}
      </p>
      <span className="pill">
        {tierResultLabel(tierResult.boundaryTier, tierResult.boundaryProgress)}
      </span>
      <dl className="card vtest-counts">
        {ANSWER_CHOICES.map(({ level, label }) => (
          <div key={level} data-level={level}>
            <dt className="t-small muted">{label}</dt>
            <dd className="t-title num">{levelDistribution[level]}</dd>
          </div>
        ))}
      </dl>
      {pseudowordHits / pseudowordPresented >= GUESSING_FROM_SHARE && (
        <p className="vtest-warning t-sub">
          检测到猜测倾向（假词命中 {pseudowordHits}/{pseudowordPresented}），结果可能偏高
        </p>
      )}
      {isSaved ? (
        <p className="t-sub muted">测试结果已存为档案基准，会越用越精准</p>
      ) : (
        <p className="vtest-failure t-sub" role="alert">
          测试结果保存失败，请重试
        </p>
      )}
      <div className="vtest-actions">
        <Button variant="primary" onClick={onBack}>
          {backLabel}
        </Button>
        <Button onClick={onRestart}>重新测试</Button>
      </div>
    </section>
  )
}

function tierResultLabel(tier: number, progress: number): string {
  // Rounded before the comparison below, so a progress of 0.946 counts as 95 and gets the top
  // label, while 0.944 shows as 94%.
  const percent = Math.round(progress * 100)
  // Handled first, so that `TIER_DISPLAY_NAMES` is only consulted for tiers below `BEYOND_TIER`.
  // Tier 0 has its own wording as well.
  if (tier >= BEYOND_TIER) return percent >= 95 ? '水平已达高阶词表' : `高阶词汇 ${percent}%`
  return `${tier === 0 ? '基础词汇' : TIER_DISPLAY_NAMES[tier]} ${percent}%`
}
