/*
 * Words the figures of the trash: how many books it holds, the space their files take and the days
 * left before a book goes.
 */
import type { Book } from '../../db/database'
import { formatByteSize } from '../../utils/byteSize'
import { formatCount } from '../../utils/text/formatCount'
import { DAY_MS } from '../../utils/time/days'

export const TRASH_RETENTION_OPTIONS = [
  { value: 7, label: '7 天' },
  { value: 30, label: '30 天' },
  { value: 0, label: '永久' },
] as const

/** The line under the retention row; 0 days keep books for ever. */
export function trashSummary(books: Pick<Book, 'size' | 'fileDropped'>[], days: number): string {
  // A book whose file was dropped still counts as a book, but adds no bytes.
  const bytes = books.reduce((sum, { size, fileDropped }) => sum + (fileDropped ? 0 : size), 0)
  const rule = days === 0 ? '不自动清理' : `超过 ${days} 天自动彻底删除源文件`
  return `共 ${formatCount(books.length)} 本 · 占用 ${formatTrashSize(bytes)} · ${rule}`
}

export function formatTrashSize(bytes: number): string {
  return formatByteSize(bytes, { smallest: 'MB', largest: 'MB' })
}

export function trashRemainingLabel(deletedAt: number, days: number, now = Date.now()): string {
  // Part of a day rounds up: 0.2 days left reads as 1, and zero or less changes the text.
  const remaining = deletedAt + days * DAY_MS - now
  return remaining > 0 ? `剩 ${Math.ceil(remaining / DAY_MS)} 天` : '即将清理'
}
