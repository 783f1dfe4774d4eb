/*
 * Shows every day of a reading plan as a list item marked as current, completed or still ahead,
 * and brings the current day into the middle of the list. The number of days comes from the plan's
 * boundaries, while the caller supplies the current and completed days.
 */
import { useEffect, useRef } from 'react'
import type { BookReadingPlan } from '../../../db/database'
import { dayWordCount } from '../../../reader/readingPlanDays'
import { formatCount } from '../../../utils/text/formatCount'

interface DailySegmentGridProps {
  plan: BookReadingPlan
  currentDay: number
  completedDays: number
}

/** The plan's days, scrolled to the current one. */
export function DailySegmentGrid({ plan, currentDay, completedDays }: DailySegmentGridProps) {
  const listRef = useRef<HTMLOListElement>(null)
  // Boundaries enclose the days, so there is one more of them than days: four boundaries make
  // three days.
  const dayCount = plan.boundaries.length - 1

  // Has to stand above the early return, as hooks must run in the same order on every render.
  useEffect(() => {
    const list = listRef.current
    // Days count from 1 and children from 0. A current day past the end takes the last cell; a
    // current day of 0 finds no cell and leaves the scroll position alone.
    const cell = list?.children[Math.min(currentDay, dayCount) - 1]
    if (!list || !(cell instanceof HTMLElement)) return
    // Centres the cell: with an offset of 300, a list 200 high and a cell 40 high, scrollTop
    // becomes 220. The offsets fit only if the list is the offset parent of its cells.
    list.scrollTop = cell.offsetTop - (list.clientHeight - cell.offsetHeight) / 2
  }, [currentDay, dayCount])

  if (dayCount <= 0) return null
  return (
    <>
      <p className="book-line t-small muted">
        共 {dayCount} 天 · 已完成 {completedDays} 天
        <span>全书 {formatCount(plan.totalWords)} 词</span>
      </p>
      <ol ref={listRef} className="plan-days" aria-label="每日分段">
        {Array.from({ length: dayCount }, (_, index) => index + 1).map((day) => (
          <li
            key={day}
            aria-current={day === currentDay ? 'step' : undefined}
            data-completed={day <= completedDays ? '' : undefined}
          >
            <b>第 {day} 天</b>
            {day === currentDay ? (
              <span className="badge badge-new">当前</span>
            ) : (
              day <= completedDays && <span className="sr-only">已完成</span>
            )}
            <small className="t-note">约 {formatCount(dayWordCount(plan, day))} 词</small>
          </li>
        ))}
      </ol>
    </>
  )
}
