import type { BookArchive } from '../../../db/database'

/** What the user can do in a book besides reading, and which figure of the archive counts it. */
export const BOOK_ACTIVITY_LEGEND = [
  { field: 'lookupCount', label: '查词', unit: '次', icon: 'search', color: 'var(--primary)' },
  { field: 'wordCount', label: '生词', unit: '个', icon: 'bookmark', color: 'var(--book-tier-1)' },
  { field: 'cardCount', label: '卡片', unit: '张', icon: 'layers', color: 'var(--emerald)' },
  {
    field: 'highlightCount',
    label: '划线',
    unit: '条',
    icon: 'pencil',
    color: 'var(--book-tier-3)',
  },
] as const

export function hasActivity(archive: BookArchive): boolean {
  return BOOK_ACTIVITY_LEGEND.some(({ field }) => archive[field] > 0)
}
