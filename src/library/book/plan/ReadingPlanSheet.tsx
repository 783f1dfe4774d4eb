/*
 * Shows the reading plan of a book in a sheet, with the form for its number of days at the foot.
 * Without a plan, the upper part is an introduction and a note on the status; with one, it is a
 * summary, key figures and the list of days. The numbers are derived from the plan by
 * deriveReadingPlanStats, while the place in the whole book arrives separately as percentage.
 * Saving goes straight from the form to the caller.
 */
import type { BookReadingPlan } from '../../../db/database'
import { averageWordsPerDay, deriveReadingPlanStats } from '../../../reader/readingPlanDays'
import { ProgressBar, ProgressRing, percentOf } from '../../../ui/controls/Progress'
import { Icon } from '../../../ui/icons/Icon'
import { Sheet } from '../../../ui/overlays/Sheet'
import { formatCount } from '../../../utils/text/formatCount'
import { DailySegmentGrid } from './DailySegmentGrid'
import { PlanDaysForm } from './PlanDaysForm'
import type { ReadingPlanStatus } from './useReadingPlan'

interface ReadingPlanSheetProps {
  open: boolean
  /**
   * Undefined while there is no plan, which selects the introduction.
   */
  plan: BookReadingPlan | undefined
  /** The reader's place in the whole book, 0 to 1. */
  percentage: number
  status: ReadingPlanStatus
  onSave: (targetDays: number) => void
  onClose: () => void
}

/**
 * Used only while there is no plan. Once there is one, PlanDaysForm reports on computing and
 * failure itself, so the two do not speak at once.
 */
const FIRST_PLAN_NOTES = {
  idle: '',
  computing: '正在统计全书字数…完成后自动生成分段，可以离开本页，任务会继续。',
  failed: '统计失败，点击下方按钮重试。',
  empty: '未能统计到正文，暂不支持分段。',
}

export function ReadingPlanSheet({
  open,
  plan,
  percentage,
  status,
  onSave,
  onClose,
}: ReadingPlanSheetProps) {
  // The form's key changes when a plan arrives or gets another target, which remounts the form
  // with that target in its field. Without the key, it would keep the text it started with.
  return (
    <Sheet
      open={open}
      title="分段阅读"
      closeLabel="关闭"
      className="plan-sheet num"
      onClose={onClose}
    >
      {plan ? (
        <PlanOverview plan={plan} percentage={percentage} />
      ) : (
        <div className="state plan-intro">
          <Icon name="target" />
          <p>
            <span className="phrase">把整本书按字数分成若干天，按天推进。</span>
            <span className="phrase">设定目标天数后，系统按全书正文词数均分，</span>{' '}
            <span className="phrase">每天读一段；分段允许跨章节。</span>
          </p>
          <p role="status" className={status === 'failed' ? 'plan-failure' : undefined}>
            {FIRST_PLAN_NOTES[status]}
          </p>
        </div>
      )}
      <PlanDaysForm key={plan?.targetDays} plan={plan} status={status} onSave={onSave} />
    </Sheet>
  )
}

function PlanOverview({ plan, percentage }: { plan: BookReadingPlan; percentage: number }) {
  const stats = deriveReadingPlanStats(plan)
  // Two scales meet here: readPercent runs to 100 and is printed as it is, while percentage is a
  // share from 0 to 1 that needs percentOf. The first measures progress in the plan, the second
  // the place in the book, so they may differ.
  const { actualDays, currentDay, completedDays, nextUnreadDay, readPercent } = stats
  // The target stands here as it was chosen. The split may produce another number of days: with a
  // target of 30 and 12 actual days, the figure says 30 天, and the note below the figures gives
  // the 12.
  const figures = [
    ['目标', `${plan.targetDays} 天`],
    ['每天约', `${formatCount(averageWordsPerDay(plan))} 词`],
    ['已读完', `${completedDays} 天`],
  ]
  // Without a nextUnreadDay the summary says that the plan is finished instead of naming a day to
  // go on with.
  return (
    <>
      <div className="plan-summary">
        <PlanProgressRing percent={readPercent} />
        <div className="row-main t-sub sec">
          <p>
            <b className="t-title">第 {currentDay} 天</b> / 共 {actualDays} 天
          </p>
          <p>
            {nextUnreadDay ? `接着读第 ${nextUnreadDay} 天` : '已读完'} · 已读 {readPercent}%
          </p>
          {percentage > 0 && (
            <div className="plan-book-progress t-note muted">
              <ProgressBar value={percentage} />
              全书进度 {percentOf(percentage)}%
            </div>
          )}
        </div>
      </div>
      <dl className="plan-figures">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="t-small muted">{label}</dt>
            <dd className="t-lead">{value}</dd>
          </div>
        ))}
      </dl>
      {actualDays !== plan.targetDays && (
        <p className="t-small muted">本书正文较短，实际分为 {actualDays} 天</p>
      )}
      <DailySegmentGrid plan={plan} currentDay={currentDay} completedDays={completedDays} />
    </>
  )
}

/**
 * Takes whole percent and passes on a share, so 45 fills 0.45 of the ring. The number in the
 * middle is hidden from screen readers because the ring's label already says it.
 */
function PlanProgressRing({ percent }: { percent: number }) {
  return (
    <div className="plan-ring">
      <ProgressRing
        value={percent / 100}
        size={76}
        stroke={6}
        radius={30}
        label={`已读 ${percent}%`}
      />
      <b aria-hidden="true">{percent}%</b>
    </div>
  )
}
