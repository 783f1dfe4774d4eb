import { isConfirmBatch, type VocabChangeBatch } from '../../db/database'
import { formatDayLabel } from '../../utils/time/dateText'
import { dateKey } from '../../utils/time/days'

export interface DaySection {
  dateKey: string
  label: string
  /** Without the confirmations. */
  netSum: number
  /** After the day's last batch. */
  totalAfter: number
  items: VocabChangeBatch[]
}

/** For batches that come newest first. */
export function groupByDay(batches: VocabChangeBatch[]): DaySection[] {
  const sections = new Map<string, DaySection>()
  for (const batch of batches) {
    const { timestamp, totalAfter } = batch
    const key = dateKey(timestamp)
    const label = formatDayLabel(timestamp)
    const section = sections.get(key) ?? { dateKey: key, label, netSum: 0, totalAfter, items: [] }
    sections.set(key, section)
    section.items.push(batch)
    if (!isConfirmBatch(batch)) section.netSum += batch.netChange
  }
  return [...sections.values()]
}
