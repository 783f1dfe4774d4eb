/*
 * Checks the pure filter functions behind the notebook's chips, calendar and empty messages. Each
 * case starts from the default filters and names just the fields that differ, so expected values
 * follow from those fields alone.
 */
import { expect, test } from 'vitest'
import { DEFAULT_FILTERS, type StagedWordFilter } from '../../../db/database'
import {
  removeFilterChip,
  selectStagingDay,
  stagingActiveFilterCount,
  stagingEmptyStateText,
  stagingFilterChips,
  stagingListFlags,
  toggleStagingDateRange,
  toggleUncardedFilter,
} from '../stagingFilter'

type Fields = Partial<StagedWordFilter>
const filterOf = (fields: Fields) => ({ ...DEFAULT_FILTERS, ...fields })

// Today and uncarded have quick chips of their own, so the first case counts 2 active filters but
// lists no removable chip, and its query adds nothing. Book 9 is absent from the book list and
// gets the general label.
test.each<[Fields, string[], number]>([
  [{ dateRange: 'today', cardStatus: 'uncarded', query: 'run' }, [], 2],
  [
    { dateRange: '30d', cardStatus: 'cardified', bookId: -1 },
    ['已制卡', '近 30 天', '《词典》'],
    3,
  ],
  [{ exactDate: '2024-03-05', bookId: 9 }, ['2024-03-05', '书籍'], 2],
])('the chips of %o can all be removed', (fields, labels, active) => {
  const filter = filterOf(fields)
  const chips = stagingFilterChips(filter, [{ bookId: -1, bookTitle: '词典', count: 1 }])
  expect(chips.map(({ label }) => label)).toEqual(labels)
  expect(stagingActiveFilterCount(filter)).toBe(active)
  // Removes the chips one after another, as a user would. What remains is what has no chip: 2 - 0
  // = 2 in the first case, 3 - 3 = 0 in the second.
  const rest = chips.reduce((left, { key }) => removeFilterChip(left, key), filter)
  expect(stagingActiveFilterCount(rest)).toBe(active - chips.length)
})

// The book filter is in every case because toggling must leave it alone.
test('of the quick chips only the last one tapped stays on', () => {
  const today = filterOf({ dateRange: 'today', bookId: 1 })
  const uncarded = filterOf({ cardStatus: 'uncarded', bookId: 1 })
  expect(toggleUncardedFilter(today)).toEqual(uncarded)
  expect(toggleUncardedFilter(filterOf({ exactDate: '2024-03-05', bookId: 1 }))).toEqual(uncarded)
  expect(toggleStagingDateRange(uncarded, 'today')).toEqual(today)
  // A second tap on the active range switches it off, back to all dates.
  expect(toggleStagingDateRange(today, 'today')).toEqual(filterOf({ bookId: 1 }))
})

// Starting from '7d' shows that the old range is replaced in each case. The current day is passed
// in, so the result doesn't depend on the clock.
test.each([
  ['2024-03-05', { dateRange: 'today', exactDate: null }],
  ['2024-03-04', { dateRange: 'all', exactDate: '2024-03-04' }],
  [null, { dateRange: 'all', exactDate: null }],
])('choosing the day %s', (day, expected) => {
  expect(selectStagingDay(filterOf({ dateRange: '7d' }), day, '2024-03-05')).toMatchObject(expected)
})

// An undefined count means not read yet: the second case must not claim that today is empty or
// finished. The query in the first case wins over the count of 0.
test.each<[Fields, number | undefined, string]>([
  [{ dateRange: 'today', query: 'c++' }, 0, '没有找到 "c++"'],
  [{ dateRange: 'today', cardStatus: 'uncarded' }, undefined, '没有匹配的词条'],
  [{ dateRange: 'today', cardStatus: 'uncarded' }, 0, '今天还没有摘录'],
  [{ dateRange: 'today', cardStatus: 'uncarded' }, 3, '今天的摘录已全部制卡 ✓'],
  [{ dateRange: 'today', cardStatus: 'cardified' }, 0, '没有匹配的词条'],
  [{ cardStatus: 'uncarded' }, 0, '所有摘录都已制卡 ✓'],
  [{ cardStatus: 'uncarded', bookId: 1 }, 0, '没有匹配的词条'],
])('nothing found for %o with %s words today', (fields, todayCount, title) => {
  expect(stagingEmptyStateText(filterOf(fields), todayCount).title).toBe(title)
})

test('the empty page of a former filter says nothing about the current one', () => {
  // The snapshot itself is passed as the filter below, since a second filterOf({ bookId: 1 })
  // would be equal but not identical.
  const page = { rows: [], total: 0, snapshot: filterOf({ bookId: 1 }) }
  expect(stagingListFlags(page, page.snapshot)).toMatchObject({
    isEmpty: false,
    isFilterEmpty: true,
  })
  // Neither flag may be set here: the empty rows answer the book filter, and the words under the
  // default one are still unknown.
  expect(stagingListFlags(page, DEFAULT_FILTERS)).toMatchObject({
    isEmpty: false,
    isFilterEmpty: false,
  })
})
