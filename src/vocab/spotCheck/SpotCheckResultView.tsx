/*
 * Shows what a settled round found: the share of known words, and how the vocabulary total moved.
 * All figures come from props, and the two buttons hand control back to the parent.
 */
import { Button } from '../../ui/controls/Button'
import { percentOf } from '../../ui/controls/Progress'
import { formatCount, formatSigned } from '../../utils/text/formatCount'
import { useCountUp } from '../useCountUp'

interface SpotCheckResultViewProps {
  /**
   * Must not be empty, because the pass rate divides by its length. The hook's `settle` does
   * nothing without an answer.
   */
  answers: boolean[]
  beforeTotal: number
  afterTotal: number
  onBack: () => void
  onRestart: () => void
}

export function SpotCheckResultView({
  answers,
  beforeTotal,
  afterTotal,
  onBack,
  onRestart,
}: SpotCheckResultViewProps) {
  const knownCount = answers.filter(Boolean).length
  // Going from 5000 to 4988 gives -12 and the wording for a corrected estimate; zero counts as
  // agreement. It uses the final total, so it does not depend on the number `useCountUp` currently
  // shows.
  const impact = afterTotal - beforeTotal
  const shownTotal = useCountUp(afterTotal, 900)
  return (
    <section className="spot-result">
      <div className="card">
        <h2 className="t-lead">体检完成</h2>
        <p className="spot-score muted num">
          <b>{knownCount}</b> / {answers.length} 认识
        </p>
        <p className="t-sub muted num">通过率 {percentOf(knownCount / answers.length)}%</p>
        <p className="spot-totals num">
          <span className="muted">{formatCount(beforeTotal)} →</span>
          <b className="t-title">{formatCount(shownTotal)}</b>
          <span className="pill" data-known={impact >= 0}>
            {formatSigned(impact)}
          </span>
        </p>
        <p className="t-sub muted">
          {impact < 0 ? '揪出了测试估计里的水分，词汇量更真实了' : '本轮判断与既有估计一致'}
        </p>
      </div>
      <Button onClick={onBack}>返回档案</Button>
      <Button variant="primary" onClick={onRestart}>
        再来一轮
      </Button>
    </section>
  )
}
