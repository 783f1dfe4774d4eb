/*
 * Shows the notebook's search box, quick filter chips, a removable chip for active filters and,
 * when opened, the full filter panel. It holds no filter state: a tap derives a whole new filter
 * from the current one and passes it to `onApply`, and the parent renders the bar again with the
 * result. Search text travels separately, through its own prop and callback. The books are read
 * here and shared by the chips and the panel.
 */
import { getStagedWordBooks, type StagedWordFilter } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { SearchField } from '../../ui/controls/TextField'
import { Icon } from '../../ui/icons/Icon'
import { StagingFilterPanel } from './StagingFilterPanel'
import {
  badgeCount,
  CARD_STATUS_LABELS,
  type DateRange,
  isDefaultStagingFilter,
  removeFilterChip,
  STAGING_DATE_RANGE_LABELS,
  stagingActiveFilterCount,
  stagingFilterChips,
  toggleStagingDateRange,
  toggleUncardedFilter,
} from './stagingFilter'
import type { QuickCounts } from './useStagedWords'
import './stagingFilterBar.css'

interface StagingFilterBarProps {
  filter: StagedWordFilter
  counts: QuickCounts
  /**
   * What the box displays, kept apart from `filter.query`, so the two may differ for a while.
   */
  searchText: string
  panelOpen: boolean
  /** While two linked words stand in place of the list. */
  disabled: boolean
  onSearchTextChange: (text: string) => void
  /**
   * Gets the state wanted next: the opposite of the current one from the filter button, false when
   * the panel closes itself.
   */
  onPanelOpenChange: (open: boolean) => void
  /**
   * Receives a complete filter, not just the part that changed.
   */
  onApply: (filter: StagedWordFilter) => void
  onClear: () => void
}

/** The search box and the filters of the notebook. */
export function StagingFilterBar({
  filter,
  counts,
  searchText,
  panelOpen,
  disabled,
  onSearchTextChange,
  onPanelOpenChange,
  onApply,
  onClear,
}: StagingFilterBarProps) {
  // The notebook is always mounted: don't count every book's words at each save in the reader.
  const showsBooks = panelOpen || filter.bookId !== null
  // With the panel closed and no book chosen, this gives an empty list without touching the
  // database. A chosen book needs the list even then, as the chips are built from it. `showsBooks`
  // is a dependency, so opening the panel starts the read.
  const books = useLiveStoreQuery(
    async () => (showsBooks ? getStagedWordBooks() : []),
    [showsBooks],
    [],
  )

  // A plain function that returns a chip, not a component, so it is called and not rendered as a
  // tag. For '7d' the chip is selected when the filter's range is '7d', and a tap passes that
  // range to the toggle.
  const dateChip = (range: DateRange, count?: number) => (
    <Chip
      selected={filter.dateRange === range}
      count={badgeCount(count)}
      onClick={() => onApply(toggleStagingDateRange(filter, range))}
    >
      {STAGING_DATE_RANGE_LABELS[range]}
    </Chip>
  )

  // The filter button is emphasised with the query blanked out, so a search alone doesn't mark it.
  // A disabled fieldset disables the form controls inside it, while the search field is made
  // read-only and keeps its text. The button that clears everything needs two active filters: at a
  // count of 1 it is absent, at 2 it appears.
  return (
    <search className="staging-bar column">
      <div className="card">
        <div className="staging-bar-search">
          <button
            type="button"
            className="staging-bar-button t-sub"
            aria-expanded={panelOpen}
            data-emphasised={isDefaultStagingFilter({ ...filter, query: '' }) ? undefined : ''}
            disabled={disabled}
            onClick={() => onPanelOpenChange(!panelOpen)}
          >
            <Icon name="filter" size={16} />
            筛选
          </button>
          <SearchField
            label="搜索生词"
            placeholder={disabled ? '聚焦中…' : '搜索生词、释义或例句'}
            clearLabel="清除搜索"
            readOnly={disabled}
            value={searchText}
            onChange={onSearchTextChange}
          />
        </div>
        <fieldset className="staging-bar-chips" disabled={disabled}>
          <div className="staging-bar-quick">
            {dateChip('today', counts.today)}
            {dateChip('7d', counts.week)}
            <Chip
              selected={filter.cardStatus === 'uncarded'}
              count={badgeCount(counts.uncarded)}
              onClick={() => onApply(toggleUncardedFilter(filter))}
            >
              {CARD_STATUS_LABELS.uncarded}
            </Chip>
          </div>
          {stagingFilterChips(filter, books).map(({ key, label }) => (
            <Chip
              key={key}
              aria-label={`移除筛选：${label}`}
              onClick={() => onApply(removeFilterChip(filter, key))}
            >
              <span className="one-line">{label}</span>
              <Icon name="close" size={16} />
            </Chip>
          ))}
          {stagingActiveFilterCount(filter) >= 2 && (
            <Button small variant="plain" aria-label="清除搜索与筛选" onClick={onClear}>
              全部清除
            </Button>
          )}
        </fieldset>
      </div>
      {panelOpen && (
        <StagingFilterPanel
          filter={filter}
          books={books}
          onApply={onApply}
          onClose={() => onPanelOpenChange(false)}
        />
      )}
    </search>
  )
}
