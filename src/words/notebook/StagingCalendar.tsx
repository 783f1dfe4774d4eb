/*
 * Offers quick ranges as chips above a month grid in which a single day can be picked. The choice
 * itself belongs to the parent and comes back through props; the month in view is kept here. Days
 * with saved words come from a live query, so dots appear as words are saved.
 */
import { useState } from 'react'
import { dayRangeFromKey, getStagedWordDays } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Chip } from '../../ui/controls/Chip'
import { CalendarDays, MonthCalendar } from '../../ui/MonthCalendar'
import { buildMonthGrid, monthOf, monthRange } from '../../ui/monthGrid'
import { dateKey } from '../../utils/time/days'
import type { DateRange } from './stagingFilter'

interface StagingCalendarProps {
  /** A day key. */
  selectedDay: string | null
  /**
   * Shown as selected only while no single day is.
   */
  quickRange: DateRange
  /** Null when the selected day was tapped again. */
  onSelectDay: (day: string | null) => void
  onSelectRange: (range: DateRange) => void
}

const STAGING_QUICK_RANGES = [
  ['all', '全部'],
  ['today', '今天'],
  ['7d', '近7天'],
  ['30d', '近30天'],
] as const

/** Chooses a day or a stretch of days; those on which words were saved have a dot. */
export function StagingCalendar({
  selectedDay,
  quickRange,
  onSelectDay,
  onSelectRange,
}: StagingCalendarProps) {
  // Read once on mounting, so that today's key and the limit on paging forward agree with each
  // other in later renders.
  const [now] = useState(Date.now)
  // Opens on the month of the selected day, or else on the current one. A later change of
  // `selectedDay` doesn't turn the page.
  const [shown, setShown] = useState(() =>
    monthOf(selectedDay ? dayRangeFromKey(selectedDay)[0] : now),
  )
  // Null until the first read is done; the grid is then drawn without dots.
  const savedDays = useLiveStoreQuery(async () => new Set(await getStagedWordDays()), [], null)
  // Days are compared with this key by `>` to disable future ones, which needs keys that sort in
  // order of date.
  const today = dateKey(now)
  return (
    <>
      <div className="staging-ranges">
        {STAGING_QUICK_RANGES.map(([range, label]) => (
          <Chip
            key={range}
            selected={range === quickRange && !selectedDay}
            onClick={() => onSelectRange(range)}
          >
            {label}
          </Chip>
        ))}
      </div>
      <MonthCalendar
        shown={shown}
        onShow={setShown}
        canGoForward={monthRange(shown.year, shown.month).end <= now}
      >
        <CalendarDays
          cells={buildMonthGrid(shown.year, shown.month)}
          markedDay={selectedDay}
          isDisabled={(day) => day > today}
          onSelect={(day) => onSelectDay(day === selectedDay ? null : day)}
          renderNote={(day) => (
            <i className="staging-day-dot" data-saved={savedDays?.has(day) ? '' : undefined} />
          )}
        />
      </MonthCalendar>
    </>
  )
}
