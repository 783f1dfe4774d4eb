/*
 * Turns the sizes, times, phases and results of backups into the texts that the screens show. The
 * functions keep no state; those that format times read the current date or the local time zone.
 */
import { formatByteSize } from '../../../utils/byteSize'
import { formatCount } from '../../../utils/text/formatCount'
import { formatClockTime, monthAndDay } from '../../../utils/time/dateText'
import { dateKey } from '../../../utils/time/days'
import type { BackupExportProgress } from '../backupExport'
import type { RestoreProgress, RestoreResult } from '../restore/restoreSteps'

export function formatBackupFileSize(bytes: number): string {
  // A size that is missing or not a number becomes 0 instead of showing NaN.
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
  // Phase "A" with detail "3/10" gives "A (3/10)"; an empty detail leaves no brackets.
  return detail ? `${phase} (${detail})` : phase
}

/** What a finished restore brought, else its latest message. */
export function formatRestoreMessage({ result, message }: RestoreProgress): string {
  return result ? describeRestore(result) : message
}

function describeRestore(result: RestoreResult): string {
  // Inserted and updated cards are told as one sum, so 3 and 2 read as 5. Zero counts turn into
  // false and are filtered out; if none is left, the text says that everything is up to date.
  const { addedBooks, insertedCards, updatedCards, addedDecks, lostPlaces } = result
  const parts = [
    addedBooks > 0 && `${formatCount(addedBooks)} 本书`,
    addedDecks > 0 && `${formatCount(addedDecks)} 个牌组`,
    insertedCards + updatedCards > 0 && `${formatCount(insertedCards + updatedCards)} 张卡片`,
  ].filter(Boolean)
  // One sentence per line; the reminder about dictionaries always comes last.
  return [
    parts.length > 0
      ? `已恢复 ${parts.join('、')}。`
      : '备份里的书籍、牌组和卡片，本机都已是最新。',
    lostPlaces && '这份旧版备份没有记下阅读位置和标注属于哪本书，因此没有恢复它们。',
    '备份不含导入的词典，需要的话请重新导入。',
  ]
    .filter(Boolean)
    .join('\n')
}
