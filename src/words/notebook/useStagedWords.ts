import { useMemo, useRef, useState } from 'react'
import {
  DEFAULT_FILTERS,
  getStagedWordsFilteredCount,
  getStagedWordsFilteredPage,
  getUncardedCount,
  getWordLinksMap,
  getWordNotesMap,
  type StagedWordFilter,
  type WordLinksByType,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useTodayKey } from '../../utils/time/useTodayKey'
import { useDebounced } from '../useDebouncedSearch'
import {
  type DateRange,
  DEFAULT_STAGING_FILTER,
  isDated,
  setStagingQuickRange,
} from './stagingFilter'
import { findTypedText } from './typedSearch'

/** The figures on the quick chips; each is absent until it is read. */
export type QuickCounts = Record<'today' | 'week' | 'uncarded', number | undefined>

/** By staged word. */
export interface NotesAndLinks {
  notes: ReadonlyMap<number, string>
  links: ReadonlyMap<number, WordLinksByType>
}

export const NO_NOTES_OR_LINKS: NotesAndLinks = { notes: new Map(), links: new Map() }

const STAGING_PAGE_SIZE = 40
const SEARCH_DEBOUNCE_MS = 300

/** The notebook's filter and search, and the staged words that pass them. */
export function useStagedWords() {
  const [filter, setFilter] = useState(DEFAULT_STAGING_FILTER)
  const [limit, setLimit] = useState(STAGING_PAGE_SIZE)
  const [searchText, setSearchText] = useState('')
  /** Typed text may be found under other dates, until a filter is chosen for it. */
  const [anyDate, setAnyDate] = useState(false)
  const undated = useMemo(() => setStagingQuickRange(filter, 'all'), [filter])
  const todayKey = useTodayKey()

  function showFilter(next: StagedWordFilter, isTyped: boolean) {
    setFilter(next)
    setLimit(STAGING_PAGE_SIZE)
    setAnyDate(isTyped)
  }

  useDebounced(searchText, SEARCH_DEBOUNCE_MS, () => {
    const query = searchText.trim()
    if (query !== filter.query) showFilter({ ...filter, query }, query !== '')
  })

  const lastRead = useRef<AbortController>(null)
  const page = useLiveStoreQuery(
    () => {
      // The search for an earlier text would delay this one. A live query ignores the abort error.
      lastRead.current?.abort()
      lastRead.current = new AbortController()
      const { signal } = lastRead.current
      return anyDate
        ? findTypedText(filter, undated, limit, signal)
        : getStagedWordsFilteredPage(filter, 0, limit, signal)
    },
    [filter, limit, todayKey],
    null,
  )
  // Stays while the next text is sought, so that the chips don't flicker.
  const isWidened = anyDate && isDated(filter) && page !== null && !isDated(page.snapshot)

  const counts: QuickCounts = {
    today: useLiveStoreQuery(() => countSavedIn('today'), [todayKey], undefined),
    week: useLiveStoreQuery(() => countSavedIn('7d'), [todayKey], undefined),
    uncarded: useLiveStoreQuery(getUncardedCount, [], undefined),
  }
  const loadMore = () => setLimit(limit + STAGING_PAGE_SIZE)
  return {
    filter: isWidened ? undated : filter,
    applyFilter: (next: StagedWordFilter) => showFilter(next, false),
    searchText,
    setSearchText,
    page,
    counts,
    loadMore,
  }
}

export function useNotesAndLinks(ids: number[], initial = NO_NOTES_OR_LINKS): NotesAndLinks {
  return useLiveStoreQuery(() => readNotesAndLinks(ids), [ids.join()], initial)
}

export async function readNotesAndLinks(ids: number[]): Promise<NotesAndLinks> {
  const [notes, links] = await Promise.all([getWordNotesMap(ids), getWordLinksMap(ids)])
  return { notes, links }
}

function countSavedIn(dateRange: DateRange): Promise<number> {
  return getStagedWordsFilteredCount({ ...DEFAULT_FILTERS, dateRange })
}
