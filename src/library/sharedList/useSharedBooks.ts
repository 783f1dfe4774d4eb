/*
 * Loads the shared list and its leaderboard for the signed-in user and appends further pages on
 * request. The effect starts again when the sort order, page size, user or reload counter changes.
 * Each load gets its own update function, which goes dead when the effect is cleaned up.
 * `loadMore` borrows that function through a ref, so a page that arrives after a restart is
 * dropped instead of being mixed into the new list.
 */
import { useEffect, useRef, useState } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'
import { getSession } from '../../platform/account/session'
import {
  fetchSharedLeaderboard,
  listSharedBooks,
  reportSharedBook,
  SHARED_PAGE_SIZE,
} from './sharedBooksApi'
import type { LeaderboardEntry, SharedBookPage, SharedSort } from './sharedBookTypes'
import { withdrawRecommendation } from './uploadedBooks'

export type SharedListStatus = 'signed-out' | 'loading' | 'error' | 'ready'

interface SharedList extends SharedBookPage {
  status: SharedListStatus
  leaderboard: LeaderboardEntry[]
  loadingMore: boolean
}

const SIGNED_OUT: SharedList = {
  status: 'signed-out',
  items: [],
  total: 0,
  leaderboard: [],
  loadingMore: false,
}

/** The shared list, page by page. `pageSize` is that of the first page. */
export function useSharedBooks({ pageSize = SHARED_PAGE_SIZE, enabled = true } = {}) {
  const { status: authStatus, user } = useAuth()
  const [list, setList] = useState<SharedList>(
    authStatus === 'anonymous' ? SIGNED_OUT : { ...SIGNED_OUT, status: 'loading' },
  )
  const [sort, setSort] = useState<SharedSort>('fit')
  const [reloads, setReloads] = useState(0)
  /** Changes the list that was loaded last; once another is asked for, it does nothing. */
  const updateCurrent = useRef((_change: Partial<SharedList>) => {})

  // biome-ignore lint/correctness/useExhaustiveDependencies: a reload or another user starts anew
  useEffect(() => {
    if (!enabled) return
    const token = authStatus === 'authenticated' ? getSession()?.token : undefined
    // While the sign-in state is still loading there is no token either, but the list then stays
    // on 'loading' and waits for the effect to run again with the final state.
    if (!token && authStatus !== 'loading') return setList(SIGNED_OUT)
    let isCurrent = true
    const update = (change: Partial<SharedList>) => {
      if (isCurrent) setList((before) => ({ ...before, ...change }))
    }
    updateCurrent.current = update
    // The change is merged, so items of the earlier load stay in the list until new ones replace
    // them. `loadingMore` is cleared here because a superseded `loadMore` can no longer do it.
    update({ status: 'loading', loadingMore: false })

    async function loadFirstPage(token: string) {
      const page = await listSharedBooks(token, 0, pageSize, sort).catch(() => null)
      if (!Array.isArray(page?.items)) return update({ status: 'error' })
      update({ status: 'ready', items: page.items, total: page.total })
      // Fetched once the list is already 'ready': a failure leaves an empty leaderboard and does
      // not touch the books.
      const board = await fetchSharedLeaderboard(token).catch(() => null)
      update({ leaderboard: board?.items ?? [] })
    }
    if (token) loadFirstPage(token)
    return () => {
      isCurrent = false
    }
  }, [enabled, pageSize, sort, reloads, authStatus, user?.id])

  async function loadMore() {
    const { status, items, total, loadingMore } = list
    const token = getSession()?.token
    if (!token || loadingMore || status !== 'ready' || items.length >= total) return
    // Taken before the first await, because after a restart the ref would hold the function of the
    // newer list.
    const update = updateCurrent.current
    update({ loadingMore: true })
    try {
      const page = await listSharedBooks(token, items.length, SHARED_PAGE_SIZE, sort)
      // The offset is a plain count, so entries can shift between requests. With 20 books loaded
      // and one new book ahead of them, the page from offset 20 starts with a book already held;
      // filtering by id keeps it from appearing twice.
      const loaded = new Set(items.map(({ id }) => id))
      const added = page.items.filter(({ id }) => !loaded.has(id))
      update({ items: [...items, ...added], total: page.total })
    } catch (error) {
      console.warn('[sharedBooks] A further page failed:', error)
    }
    update({ loadingMore: false })
  }

  const reload = () => setReloads((count) => count + 1)
  // The list is reloaded only after the withdrawal succeeded; a failure goes to the caller.
  const withdraw = (sharedId: string) => withdrawRecommendation(sharedId).then(reload)
  return { ...list, sort, setSort, loadMore, reload, withdraw, report }
}

async function report(sharedId: string): Promise<void> {
  const session = getSession()
  if (!session) throw new Error('登录后才能举报')
  await reportSharedBook(session.token, sharedId)
}
