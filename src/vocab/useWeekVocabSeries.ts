import { getChangeBatchesInRange, isConfirmBatch, type VocabChangeBatch } from '../db/database'
import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { addDays, dateKey, startOfDay } from '../utils/time/days'
import { useTodayKey } from '../utils/time/useTodayKey'
import { readVocabTestLatest } from './vocabTestRecord'

interface VocabSizePoint {
  dateKey: string
  value: number
}

interface WeekVocabSeries {
  /** The seven days before today, oldest first. */
  points: VocabSizePoint[]
  netChange: number
}

/** Undefined before the first result, null when there is nothing to show. */
export function useWeekVocabSeries(): WeekVocabSeries | null | undefined {
  return useLiveStoreQuery(loadWeekVocabSeries, [useTodayKey()], undefined)
}

/** The vocabulary size at the end of each day; a day without a change keeps the size before it. */
export function buildVocabSizeSeries(
  batches: Pick<VocabChangeBatch, 'timestamp' | 'changeType' | 'totalAfter'>[],
  dayKeys: string[],
  baselineSize: number | null,
): VocabSizePoint[] | null {
  const totals = new Map(
    batches
      .filter((batch) => !isConfirmBatch(batch))
      .sort((a, b) => a.timestamp - b.timestamp)
      .map(({ timestamp, totalAfter }) => [dateKey(timestamp), totalAfter]),
  )
  if (totals.size === 0 && baselineSize === null) return null
  let value = baselineSize ?? 0
  return dayKeys.map((day) => {
    value = totals.get(day) ?? value
    return { dateKey: day, value }
  })
}

async function loadWeekVocabSeries(): Promise<WeekVocabSeries | null> {
  const today = startOfDay(Date.now())
  const [batches, test] = await Promise.all([
    getChangeBatchesInRange(addDays(today, -7), today),
    readVocabTestLatest(),
  ])
  const dayKeys = Array.from({ length: 7 }, (_, day) => dateKey(addDays(today, day - 7)))
  const points = buildVocabSizeSeries(batches.reverse(), dayKeys, test?.estimateSize ?? null)
  return points && { points, netChange: points.at(-1)!.value - points[0]!.value }
}
