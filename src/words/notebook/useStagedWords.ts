import { useRef, useState } from 'react'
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
  /** Comes back when the search is cleared; null once a filter is chosen during the search. */
  const [filterBeforeSearch, setFilterBeforeSearch] = useState<StagedWordFilter | null>(null)
  const todayKey = useTodayKey()

  function showFilter(next: StagedWordFilter) {
    setFilter(next)
    setLimit(STAGING_PAGE_SIZE)
  }

  function applyFilter(next: StagedWordFilter) {
    showFilter(next)
    setFilterBeforeSearch(null)
  }

  useDebounced(searchText, SEARCH_DEBOUNCE_MS, () => {
    const query = searchText.trim()
    if (query === filter.query) return
    const before = filterBeforeSearch ?? filter
    showFilter({ ...(query ? filter : before), query })
    setFilterBeforeSearch(query ? before : null)
  })

  const lastRead = useRef<AbortController>(null)
  const page = useLiveStoreQuery(
    () => {
      // The search for an earlier text would delay this one. A live query ignores the abort error.
      lastRead.current?.abort()
      lastRead.current = new AbortController()
      return getStagedWordsFilteredPage(filter, 0, limit, lastRead.current.signal)
    },
    [filter, limit, todayKey],
    null,
  )
  // Typed text is looked for under all dates before the list says that it isn't there.
  if (filterBeforeSearch && isDated(filter) && page?.snapshot === filter && page.total === 0) {
    showFilter(setStagingQuickRange(filter, 'all'))
  }

  const counts: QuickCounts = {
    today: useLiveStoreQuery(() => countSavedIn('today'), [todayKey], undefined),
    week: useLiveStoreQuery(() => countSavedIn('7d'), [todayKey], undefined),
    uncarded: useLiveStoreQuery(getUncardedCount, [], undefined),
  }
  const loadMore = () => setLimit(limit + STAGING_PAGE_SIZE)
  return { filter, applyFilter, searchText, setSearchText, page, counts, loadMore }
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
