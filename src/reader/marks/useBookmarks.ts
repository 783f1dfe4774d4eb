import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import {
  addEpubBookmark,
  deleteEpubBookmark,
  type EpubBookmark,
  getEpubBookmarks,
  restoreEpubBookmark,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { createSerialQueue } from '../../utils/async'
import { safeCollapseCfi } from '../cfi'
import type { ReaderCommands } from '../host/bridge'
import type { ShowToast } from '../screen/readerToast'
import { bookmarksInView, hasBookmarkAt, visibleCfiRange } from './bookmarks'

export interface Bookmarks {
  bookmarks: EpubBookmark[]
  inViewIds: ReadonlySet<number>
  /** Bookmarks of the current chapter that can no longer be placed. */
  damagedIds: ReadonlySet<number>
  hasBookmarkInView: boolean
  canAdd: boolean
  /** Removes the bookmarks in view, or adds one when there are none. */
  toggle: () => void
  jump: (bookmark: EpubBookmark) => void
  remove: (bookmark: EpubBookmark) => void
}

interface BookmarkLocation {
  cfi: string
  chapterHref: string
  chapterTitle: string
  currentPage: number
  totalPages: number
  fraction?: number | null
}

interface BookmarkJump {
  bookmark: EpubBookmark
  usedFallback: boolean
  /** No location came in time, which a slow chapter can cause as well as a lost place. */
  timedOut?: boolean
}

const BOOKMARK_JUMP_CHECK_MS = 1200
const NO_BOOKMARKS: EpubBookmark[] = []

export function useBookmarks(
  bookId: number,
  location: BookmarkLocation,
  commands: ReaderCommands,
  showToast: ShowToast,
): Bookmarks {
  const { cfi, chapterHref } = location
  const bookmarks = useLiveStoreQuery(() => getEpubBookmarks(bookId), [bookId], NO_BOOKMARKS)
  const range = useMemo(() => visibleCfiRange(cfi), [cfi])
  // Without a range the last answer stays, so that the marks don't flicker while the page moves.
  const lastInView = useRef<ReadonlySet<number>>(new Set())
  const { inViewIds, damagedIds } = useMemo(() => {
    const { inView, damaged } = bookmarksInView(bookmarks, range, chapterHref)
    return { inViewIds: range ? idsOf(inView) : lastInView.current, damagedIds: idsOf(damaged) }
  }, [bookmarks, range, chapterHref])
  useEffect(() => {
    lastInView.current = inViewIds
  }, [inViewIds])

  // A second tap must see what the first one stored.
  const [inTurn] = useState(createSerialQueue)
  const run = (task: () => Promise<unknown>) =>
    void inTurn(task).catch((error) => console.error('[Bookmark] Failed to store:', error))

  async function toggle(): Promise<void> {
    const stored = await getEpubBookmarks(bookId)
    const { inView } = bookmarksInView(stored, range, chapterHref)
    if (inView.length) return remove(inView)
    const start = safeCollapseCfi(cfi)
    if (!start) return
    if (hasBookmarkAt(stored, chapterHref, start)) return showToast('本页已有书签')
    const { chapterTitle, currentPage, totalPages, fraction } = location
    await addEpubBookmark({
      bookId,
      cfi: start,
      chapterHref,
      chapterTitle,
      pageAtSave: totalPages > 0 ? { current: currentPage, total: totalPages } : null,
      chapterFraction: fraction ?? null,
    })
    showToast('已加书签')
  }

  async function remove(removed: EpubBookmark[]): Promise<void> {
    for (const { id } of removed) await deleteEpubBookmark(id)
    showToast(removed.length > 1 ? `已删除 ${removed.length} 枚书签` : '已删除书签', {
      label: '撤销',
      onClick: () => run(() => Promise.all(removed.map(restoreEpubBookmark))),
    })
  }

  return {
    bookmarks,
    inViewIds,
    damagedIds,
    hasBookmarkInView: inViewIds.size > 0,
    canAdd: range !== null,
    toggle: () => run(toggle),
    jump: useBookmarkJump(location, inViewIds, commands, showToast),
    remove: (bookmark) => run(() => remove([bookmark])),
  }
}

/** Jumps to a bookmark and watches the outcome; when its place is gone, to the start of its chapter. */
function useBookmarkJump(
  { cfi, chapterHref }: BookmarkLocation,
  inViewIds: ReadonlySet<number>,
  commands: ReaderCommands,
  showToast: ShowToast,
): (bookmark: EpubBookmark) => void {
  const pending = useRef<BookmarkJump | null>(null)
  const [jumpCount, setJumpCount] = useState(0)

  const judge = useEffectEvent((hasArrived: (to: EpubBookmark) => boolean, failure: string) => {
    const jump = pending.current
    if (!jump) return
    if (hasArrived(jump.bookmark)) {
      pending.current = null
      if (jump.timedOut) commands.goToCfi(jump.bookmark.cfi)
    } else if (jump.usedFallback) {
      pending.current = null
      showToast(failure)
    } else {
      jump.usedFallback = true
      commands.goToHref(jump.bookmark.chapterHref)
    }
  })
  const check = useEffectEvent(() => {
    judge(({ id }) => inViewIds.has(id), '书签定位失败')
    if (pending.current) pending.current.timedOut = true
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: every new location is judged
  useEffect(() => {
    judge((bookmark) => bookmark.chapterHref === chapterHref, '书签定位失败，已跳到本章开头')
  }, [cfi, chapterHref])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a jump or a new location restarts the wait
  useEffect(() => {
    if (!pending.current) return
    const timer = setTimeout(() => check(), BOOKMARK_JUMP_CHECK_MS)
    return () => clearTimeout(timer)
  }, [jumpCount, cfi])

  return (bookmark) => {
    pending.current = { bookmark, usedFallback: false }
    setJumpCount((count) => count + 1)
    commands.goToCfi(bookmark.cfi)
  }
}

function idsOf(bookmarks: EpubBookmark[]): Set<number> {
  return new Set(bookmarks.map(({ id }) => id))
}
