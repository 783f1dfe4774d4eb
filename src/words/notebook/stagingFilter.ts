import {
  DEFAULT_FILTERS,
  isDefaultFilters,
  type StagedWordFilter,
  type StagedWordPage,
} from '../../db/database'

export type DateRange = StagedWordFilter['dateRange']

/** A filter that has no quick chip of its own, shown so that it can be removed. */
interface FilterChip {
  key: 'cardStatus' | 'date' | 'book'
  label: string
}

export interface StagedWordBook {
  bookId: number
  bookTitle: string
  count: number
}

/** The notebook opens on the words of today. */
export const DEFAULT_STAGING_FILTER: StagedWordFilter = { ...DEFAULT_FILTERS, dateRange: 'today' }

export const CARD_STATUS_LABELS = { all: '全部', uncarded: '待制卡', cardified: '已制卡' } as const

export const STAGING_DATE_RANGE_LABELS = {
  all: '全部',
  today: '今天',
  '7d': '近 7 天',
  '30d': '近 30 天',
} as const

export const HOW_TO_SAVE_HINT = '阅读时划词，摘录就会出现在这里'

export function isDefaultStagingFilter(filter: StagedWordFilter): boolean {
  return filter.dateRange === 'today' && isDefaultFilters({ ...filter, dateRange: 'all' })
}

export function isDated({ exactDate, dateRange }: StagedWordFilter): boolean {
  return exactDate !== null || dateRange !== 'all'
}

export function setStagingQuickRange(filter: StagedWordFilter, range: DateRange): StagedWordFilter {
  return { ...filter, dateRange: range, exactDate: null }
}

// The quick chips are one choice, so that each shows as many words as it counts. Only the panel
// combines a date with a card status.

export function toggleStagingDateRange(
  filter: StagedWordFilter,
  range: DateRange,
): StagedWordFilter {
  if (filter.dateRange === range) return setStagingQuickRange(filter, 'all')
  const cardStatus = filter.cardStatus === 'uncarded' ? 'all' : filter.cardStatus
  return { ...setStagingQuickRange(filter, range), cardStatus }
}

export function toggleUncardedFilter(filter: StagedWordFilter): StagedWordFilter {
  if (filter.cardStatus === 'uncarded') return { ...filter, cardStatus: 'all' }
  return { ...setStagingQuickRange(filter, 'all'), cardStatus: 'uncarded' }
}

/** Today is kept as a range, so that it moves on at midnight. */
export function selectStagingDay(
  filter: StagedWordFilter,
  day: string | null,
  today: string,
): StagedWordFilter {
  if (day === today) return setStagingQuickRange(filter, 'today')
  return { ...filter, dateRange: 'all', exactDate: day }
}

export function removeFilterChip(
  filter: StagedWordFilter,
  key: FilterChip['key'],
): StagedWordFilter {
  if (key === 'date') return setStagingQuickRange(filter, 'all')
  return key === 'book' ? { ...filter, bookId: null } : { ...filter, cardStatus: 'all' }
}

export function stagingFilterChips(
  filter: StagedWordFilter,
  books: StagedWordBook[],
): FilterChip[] {
  const { cardStatus, exactDate, dateRange, bookId } = filter
  const chips: FilterChip[] = []
  if (cardStatus === 'cardified')
    chips.push({ key: 'cardStatus', label: CARD_STATUS_LABELS.cardified })
  if (exactDate || dateRange === '30d') {
    chips.push({ key: 'date', label: exactDate ?? STAGING_DATE_RANGE_LABELS['30d'] })
  }
  if (bookId !== null) {
    const book = books.find((other) => other.bookId === bookId)
    chips.push({ key: 'book', label: book ? `《${book.bookTitle}》` : '书籍' })
  }
  return chips
}

/** The query doesn't count. */
export function stagingActiveFilterCount(filter: StagedWordFilter): number {
  const active = [filter.cardStatus !== 'all', isDated(filter), filter.bookId !== null]
  return active.filter(Boolean).length
}

export function badgeCount(count = 0): string | undefined {
  if (count <= 0) return undefined
  return count > 999 ? '999+' : String(count)
}

/** The last page stays on screen while the next is read; only a current one can prove emptiness. */
export function stagingListFlags(page: StagedWordPage | null, filter: StagedWordFilter) {
  const foundNothing = page?.snapshot === filter && page.rows.length === 0
  const isFiltered = !isDefaultFilters(filter)
  return {
    hasMore: page !== null && page.rows.length < page.total,
    isEmpty: foundNothing && !isFiltered,
    isFilterEmpty: foundNothing && isFiltered,
  }
}

/** Why a filter has found nothing. */
export function stagingEmptyStateText(
  { query, cardStatus, dateRange, exactDate, bookId }: StagedWordFilter,
  todayCount: number | undefined,
): { title: string; hint?: string } {
  if (query) return { title: `没有找到 "${query}"`, hint: '试试换个关键词，或清除搜索' }
  if (!exactDate && bookId === null && cardStatus !== 'cardified') {
    if (dateRange === 'today' && todayCount === 0) {
      return { title: '今天还没有摘录', hint: HOW_TO_SAVE_HINT }
    }
    if (cardStatus === 'uncarded') {
      if (dateRange === 'today' && todayCount) return { title: '今天的摘录已全部制卡 ✓' }
      if (dateRange === 'all') return { title: '所有摘录都已制卡 ✓' }
    }
  }
  return { title: '没有匹配的词条', hint: '试试调整或清除筛选条件' }
}
