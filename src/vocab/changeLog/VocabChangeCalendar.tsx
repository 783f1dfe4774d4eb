/*
 * Shows the change of each day in the current week or in a whole month, above a row of source
 * filters. Without a filter the figures come from the sums passed in; with one, the batches of the
 * shown range are read and added up by day. The selected day and the filter belong to the caller,
 * while the month and the expanded state are kept here.
 */
import { type CSSProperties, type TouchEvent, useCallback, useRef, useState } from 'react'
import {
  aggregateByDay,
  getChangeBatchCount,
  getChangeBatchesInRange,
  type VocabChangeSource,
} from '../../db/database'
import { IconButton } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { CalendarDays, MonthCalendar } from '../../ui/MonthCalendar'
import {
  buildMonthGrid,
  buildWeekStrip,
  monthOf,
  monthRange,
  monthsSwiped,
  shiftMonth,
} from '../../ui/monthGrid'
import { addDays } from '../../utils/time/days'
import { SignedFigure } from './BatchFigures'
import { VOCAB_LOG_FILTERS } from './batchDisplay'
import type { SumsByDay } from './daySections'
import { useLogRead } from './useLogRead'

interface VocabChangeCalendarProps {
  /**
   * Takes precedence over activeDayKey when a day is marked. Tapping it again reports null.
   */
  selectedDay: string | null
  /** The day that the list is scrolled to. */
  activeDayKey: string | null
  sums: SumsByDay
  onSelectDay: (day: string | null) => void
  filter?: VocabChangeSource
  /**
   * Called without a value when the chosen chip is tapped again, which clears the filter.
   */
  onFilterChange: (filter?: VocabChangeSource) => void
}

/** This week, or a whole month, with each day's change; nothing while the log is empty. */
export function VocabChangeCalendar({
  selectedDay,
  activeDayKey,
  sums,
  onSelectDay,
  filter,
  onFilterChange,
}: VocabChangeCalendarProps) {
  // Undefined until the count is read, and the whole fieldset is disabled for that time. Only a
  // known 0 hides the calendar.
  const { value: batchCount } = useLogRead(getChangeBatchCount)
  // Built once when the calendar mounts, so the strip stays the same across renders.
  const [week] = useState(() => buildWeekStrip(Date.now()))
  const [month, setMonth] = useState(() => monthOf(Date.now()))
  const [expanded, setExpanded] = useState(false)
  const cells = expanded ? buildMonthGrid(month.year, month.month) : week
  const weekStart = week[0]!.date.getTime()
  // The range must cover the cells on show, as the filtered figures are read for it. For the strip
  // it ends seven days after its first day, reckoned by addDays rather than in fixed milliseconds.
  const { start, end } = expanded
    ? monthRange(month.year, month.month)
    : { start: weekStart, end: addDays(weekStart, week.length) }
  const filteredChanges = useFilteredChanges(start, end, filter)
  // Its handlers are attached only while expanded, since the strip has no months to move through.
  const swipe = useMonthSwipe((months) => setMonth(shiftMonth(month, months)))
  // Must stay below the hooks, which React needs to run in the same order on every render.
  if (batchCount === 0) return null

  return (
    <fieldset className="card vlog-calendar" disabled={batchCount === undefined}>
      <MonthCalendar
        shown={month}
        onShow={setMonth}
        canGoBack={expanded}
        canGoForward={expanded}
        action={
          <IconButton
            icon="chevron-down"
            size={16}
            label={expanded ? '收起日历' : '展开日历'}
            aria-expanded={expanded}
            onClick={() => {
              // Opening and closing both return to the current month. Otherwise the strip of this
              // week could stand under the name of a month browsed earlier.
              setExpanded(!expanded)
              setMonth(monthOf(Date.now()))
            }}
          />
        }
      >
        <div
          className="vlog-weeks"
          style={{ '--weeks': cells.length / 7 } as CSSProperties}
          data-expanded={expanded}
          {...(expanded && swipe)}
        >
          <CalendarDays
            cells={cells}
            markedDay={selectedDay ?? activeDayKey}
            labelPrefix={expanded ? '' : '聚焦'}
            onSelect={(day) => onSelectDay(day === selectedDay ? null : day)}
            renderNote={(day) => {
              // While filtered changes are still being read there is no figure, rather than the
              // unfiltered one. A change of 0 is left blank too.
              const change = filter ? filteredChanges?.get(day) : sums.get(day)?.change
              return <small>{!!change && <SignedFigure value={change} />}</small>
            }}
          />
        </div>
      </MonthCalendar>
      <div className="vlog-filters">
        {VOCAB_LOG_FILTERS.map(({ source, label }) => (
          <Chip
            key={source}
            selected={source === filter}
            onClick={() => onFilterChange(source === filter ? undefined : source)}
          >
            {label}
          </Chip>
        ))}
      </div>
    </fieldset>
  )
}

/** What the batches of one source changed on each day. */
function useFilteredChanges(start: number, end: number, filter?: VocabChangeSource) {
  // Without a filter nothing is read and the result is empty. The callback changes with the range
  // or the filter, which is what calls for a new read.
  const read = useCallback(async () => {
    const batches = filter ? await getChangeBatchesInRange(start, end) : []
    return aggregateByDay(batches.filter(({ source }) => source === filter))
  }, [start, end, filter])
  return useLogRead(read).value
}

function useMonthSwipe(onSwipe: (months: number) => void) {
  // A ref, because noting where a touch began need not render anything.
  const start = useRef({ x: 0, y: 0 })
  return {
    onTouchStart({ changedTouches }: TouchEvent) {
      start.current = { x: changedTouches[0]!.clientX, y: changedTouches[0]!.clientY }
    },
    onTouchEnd({ changedTouches }: TouchEvent) {
      const { clientX, clientY } = changedTouches[0]!
      // The difference is end minus start: a finger going from x 300 to x 100 gives −200. A result
      // of 0 means the touch was no month swipe and is ignored.
      const months = monthsSwiped(clientX - start.current.x, clientY - start.current.y)
      if (months !== 0) onSwipe(months)
    },
  }
}
