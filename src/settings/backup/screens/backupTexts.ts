import { formatByteSize } from '../../../utils/byteSize'
import { formatClockTime, monthAndDay } from '../../../utils/time/dateText'
import { dateKey } from '../../../utils/time/days'
import type { BackupExportProgress } from '../backupExport'

export function formatBackupFileSize(bytes: number): string {
  return formatByteSize(Number(bytes) || 0, { largest: 'MB' })
}

/** "今天 08:05", "3月7日" within this year, else "2024-12-31". */
export function formatBackupTime(time: number): string {
  if (dateKey(time) === dateKey(Date.now())) return `今天 ${formatClockTime(time)}`
  const date = new Date(time)
  return date.getFullYear() === new Date().getFullYear() ? monthAndDay(date) : dateKey(time)
}

/** Local time such as "2025-03-07 09:05"; what is no time stays as it is. */
export function formatExportTime(isoTime: string): string {
  const time = Date.parse(isoTime)
  return Number.isNaN(time) ? isoTime : `${dateKey(time)} ${formatClockTime(time)}`
}

export function formatExportPhase({ phase, detail }: BackupExportProgress): string {
  return detail ? `${phase} (${detail})` : phase
}
