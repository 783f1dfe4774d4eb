/*
 * Lists reading time by month, each month a button that unfolds its days with bars. Days that are
 * too short are filtered out first, then groupDaysByMonth builds the months in the order of the
 * input. Each Month keeps its own open state, so several can be open at once.
 */
import { useState } from 'react'
import { Icon } from '../../../ui/icons/Icon'
import {
  dayLabelOfDateKey,
  daysAgoOfDateKey,
  formatHoursMinutesZh,
  groupDaysByMonth,
  monthLabel,
  type ReadingDay,
  type ReadingMonth,
} from './archiveTexts'

/**
 * A day of exactly 60,000 ms is kept, one of 59,999 is not. The filter runs before the grouping,
 * so short days are missing from the month's total too, and a month with nothing else does not
 * appear.
 */
const MIN_LISTED_DAY_MS = 60_000

export function ReadingTimeByMonth({ days, now }: { days: ReadingDay[]; now: number }) {
  const listed = days.filter(({ totalMs }) => totalMs >= MIN_LISTED_DAY_MS)
  return groupDaysByMonth(listed).map((month) => <Month key={month.key} month={month} now={now} />)
}

function Month({ month, now }: { month: ReadingMonth; now: number }) {
  const [open, setOpen] = useState(false)
  // A month exists only if it has a day, and listed days last at least a minute, so this is
  // neither -Infinity nor zero when the bar widths divide by it. Against a longest day of 60
  // minutes, one of 30 gets a 50% bar.
  const longestDayMs = Math.max(...month.days.map(({ totalMs }) => totalMs))
  return (
    <div className="reading-month">
      <button type="button" aria-expanded={open} onClick={() => setOpen(!open)}>
        <span>
          {monthLabel(month, now)}{' '}
          <span className="sec">· {formatHoursMinutesZh(month.totalMs)}</span>
        </span>
        <Icon name="chevron-down" size={16} />
      </button>
      {open && (
        <ul className="t-small sec">
          {month.days.map(({ dateKey, totalMs }) => (
            <li key={dateKey}>
              <span data-recent={daysAgoOfDateKey(dateKey, now) <= 1 ? '' : undefined}>
                {dayLabelOfDateKey(dateKey, now)}
              </span>
              <i style={{ width: `${(totalMs / longestDayMs) * 100}%` }} />
              <span>{formatHoursMinutesZh(totalMs)}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
