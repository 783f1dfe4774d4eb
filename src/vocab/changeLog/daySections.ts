import {
  changeOfTotal,
  type DayTotals,
  type VocabChangeBatch,
  type VocabChangeSource,
} from '../../db/database'
import { formatDayLabel } from '../../utils/time/dateText'
import { dateKey } from '../../utils/time/days'
import { sum } from '../numbers'

export interface DaySection {
  dateKey: string
  label: string
  items: VocabChangeBatch[]
}

export interface DaySums {
  change: number
  /** At the day's end. */
  total: number
}

/** By day key; the first day has none before it that it could have changed. */
export type SumsByDay = ReadonlyMap<string, DaySums>

/** For batches that come newest first. */
export function groupByDay(batches: VocabChangeBatch[]): DaySection[] {
  const sections = new Map<string, DaySection>()
  for (const batch of batches) {
    const key = dateKey(batch.timestamp)
    const label = formatDayLabel(batch.timestamp)
    const section = sections.get(key) ?? { dateKey: key, label, items: [] }
    sections.set(key, section)
    section.items.push(batch)
  }
  return [...sections.values()]
}

export function sumsByDay(totals: DayTotals): SumsByDay {
  const days = Object.keys(totals).sort()
  return new Map(
    days.slice(1).map((day, i) => {
      const total = totals[day]!
      return [day, { change: total - totals[days[i]!]!, total }]
    }),
  )
}

/** With a filter, the change is that of the listed batches alone. */
export function sumsOfDay(
  sums: SumsByDay,
  day: string,
  filter: VocabChangeSource | undefined,
  listed: VocabChangeBatch[],
): DaySums | undefined {
  const whole = sums.get(day)
  return whole && filter ? { ...whole, change: sum(listed.map(changeOfTotal)) } : whole
}
