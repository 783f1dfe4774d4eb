/*
 * Lets the user choose the number of days for a reading plan, by typing or by a chip, and hands
 * the number to onSave. The typed text is the only state; the number, its validity, the button's
 * label and whether saving is allowed are derived from it on each render. The status prop decides
 * what can be done: a running computation locks the input, the chips and the button.
 */
import { type FormEvent, useState } from 'react'
import type { BookReadingPlan } from '../../../db/database'
import {
  computeBoundaries,
  currentDayAt,
  isValidTargetDays,
  PLAN_MAX_DAYS,
  PLAN_MIN_DAYS,
} from '../../../reader/readingPlanDays'
import { Button } from '../../../ui/controls/Button'
import { Chip } from '../../../ui/controls/Chip'
import { DEFAULT_PLAN_DAYS, type ReadingPlanStatus } from './useReadingPlan'

interface PlanDaysFormProps {
  plan: BookReadingPlan | undefined
  status: ReadingPlanStatus
  onSave: (targetDays: number) => void
}

const PLAN_DAY_OPTIONS = [7, 14, 30, 60]

/**
 * An empty label removes the button altogether, so a book without a plan and without countable
 * text offers none. With a plan, the same status offers a new count instead.
 */
const FIRST_LABELS = { idle: '生成分段', computing: '正在统计全书字数…', failed: '重试', empty: '' }
const REMAKE_LABELS = {
  idle: '保存并重新划分',
  computing: '正在重新划分…',
  failed: '重试',
  empty: '重新统计',
}

/** The foot of the plan sheet: in how many days the book is to be read. */
export function PlanDaysForm({ plan, status, onSave }: PlanDaysFormProps) {
  // The plan is read only when the form mounts. ReadingPlanSheet therefore uses targetDays as the
  // form's key, so that a plan that arrives or changes later starts the form afresh.
  const [text, setText] = useState(String(plan?.targetDays ?? DEFAULT_PLAN_DAYS))
  // An empty field gives 0. The range message below also asks for some text, so clearing the field
  // does not bring it up.
  const days = Number(text)
  const isValid = isValidTargetDays(days)
  const isComputing = status === 'computing'
  // An unchanged number can be saved only after a failed or empty result, where saving repeats the
  // attempt. Without a plan, targetDays is undefined, so every valid number counts as changed.
  const canSave = isValid && !isComputing && (days !== plan?.targetDays || status !== 'idle')
  const label = (plan ? REMAKE_LABELS : FIRST_LABELS)[status]

  function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Tested here as well as on the button, so that onSave gets no invalid number and no call
    // during a computation, however the form was submitted.
    if (canSave) onSave(days)
  }

  return (
    <form className="plan-form" onSubmit={save}>
      <div className="plan-choices">
        <label className="t-sub">
          目标天数
          <input
            inputMode="numeric"
            value={text}
            readOnly={isComputing}
            aria-invalid={!isValid}
            onChange={({ target }) => setText(target.value.replace(/\D/g, '').slice(0, 3))}
          />
        </label>
        {PLAN_DAY_OPTIONS.map((option) => (
          <Chip
            key={option}
            selected={option === days}
            disabled={isComputing}
            onClick={() => setText(String(option))}
          >
            {option}
          </Chip>
        ))}
      </div>
      <div className="plan-notes t-small muted" role="status">
        {!isValid && text && (
          <p className="plan-failure">
            请输入 {PLAN_MIN_DAYS}–{PLAN_MAX_DAYS} 的整数
          </p>
        )}
        {plan && isValid && days !== plan.targetDays && (
          <p>重新划分后，已读进度按全书比例保留，当前将落在第 {dayAfterRemake(plan, days)} 天</p>
        )}
        {plan && isComputing && <p>正在重新划分…</p>}
        {plan && status === 'failed' && <p className="plan-failure">重新划分失败，请重试</p>}
      </div>
      {label && (
        <Button block variant="primary" type="submit" disabled={!canSave}>
          {label}
        </Button>
      )}
    </form>
  )
}

/**
 * Previews the current day by splitting the stored word total anew and looking up the same
 * lastWord in it, without saving or counting the text again. A result of 0 is shown as day 1.
 */
function dayAfterRemake({ lastWord, totalWords }: BookReadingPlan, days: number): number {
  return currentDayAt(lastWord, computeBoundaries(totalWords, days), totalWords) || 1
}
