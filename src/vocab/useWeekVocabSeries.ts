import { type DayTotals, getDayTotals } from '../db/database'
import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { addDays, dateKey } from '../utils/time/days'
import { useTodayKey } from '../utils/time/useTodayKey'

interface WeekVocabSeries {
  /** The known words at the end of each of the seven days before today, then those of now. */
  points: number[]
  netChange: number
}

/** Undefined before the first result, or while `totalKnown` is. */
export function useWeekVocabSeries(totalKnown: number | undefined): WeekVocabSeries | undefined {
  const totals = useLiveStoreQuery(getDayTotals, [useTodayKey()], undefined)
  if (!totals || totalKnown === undefined) return undefined
  return buildVocabSizeSeries(totals, totalKnown, Date.now())
}

/** A day without a count keeps the total before it; before the first count there was no change. */
export function buildVocabSizeSeries(
  totals: DayTotals,
  totalKnown: number,
  now: number,
): WeekVocabSeries {
  const days = Object.keys(totals).sort()
  const points = [7, 6, 5, 4, 3, 2, 1].map((daysAgo) => {
    const key = dateKey(addDays(now, -daysAgo))
    const counted = days.findLast((day) => day <= key) ?? days[0]
    return counted === undefined ? totalKnown : totals[counted]!
  })
  points.push(totalKnown)
  return { points, netChange: totalKnown - points[0]! }
}
