import { useEffect, useState } from 'react'
import { db, getShelfBooks } from '../../db/database'
import { navigateTo, useAwaitedPath, useIsCurrentPath } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useIdleTask, whenIdle } from '../../platform/prefetch/useIdleTask'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useTodayKey } from '../../utils/time/useTodayKey'
import type { ProgressMap } from './shelfOrder'

/** Lets the tapped cover rise before the reader takes the screen. */
const OPEN_DELAY_MS = 80
const PRELOAD_IDLE_TIMEOUT_MS = 5000

/** The live books of the shelf with their progress, and the opening of one. */
export function useBookshelf() {
  const isCurrent = useIsCurrentPath(ROUTES.bookshelf)
  const books = useLiveStoreQuery(getShelfBooks, [], undefined)
  const progressMap = useLiveStoreQuery(loadProgressMap, [], undefined)
  const today = useTodayKey()
  const todayReadingMs = useLiveStoreQuery(() => loadReadingMs(today), [today], undefined)

  useEffect(() => {
    const newest = books?.[0]
    if (newest) return whenIdle(() => preloadBookData(newest.id), PRELOAD_IDLE_TIMEOUT_MS)
  }, [books])
  useIdleTask({ enabled: isCurrent && Boolean(books?.length), delayMs: 0, run: preloadColors })

  const [activatingBookId, setActivatingBookId] = useState<number>()
  const isPageAwaited = useAwaitedPath() !== null
  useEffect(() => {
    if (!isPageAwaited) setActivatingBookId(undefined)
  }, [isPageAwaited])
  useEffect(() => {
    if (activatingBookId === undefined) return
    const timer = setTimeout(() => {
      navigateTo(ROUTES.epubReader(activatingBookId), { state: { from: ROUTES.bookshelf } })
    }, OPEN_DELAY_MS)
    return () => clearTimeout(timer)
  }, [activatingBookId])

  return {
    isCurrent,
    /** Undefined until all of it has loaded. */
    data:
      books && progressMap && todayReadingMs !== undefined
        ? { books, progressMap, todayReadingMs }
        : undefined,
    activatingBookId,
    openBook(id: number) {
      // A busy device can still deliver keys to the cover when the book is already in view.
      if (isCurrent) setActivatingBookId((opening) => opening ?? id)
    },
  }
}

/** The book added last is the likeliest to be opened next. */
async function preloadBookData(bookId: number): Promise<void> {
  try {
    const { loadBookData } = await import('../../reader/host/openBook')
    await loadBookData(bookId)
  } catch (error) {
    console.warn('[ReaderCache] Preload failed for', bookId, error)
  }
}

function preloadColors(): void {
  import('../../reader/marks/tierTableCache')
    .then(({ preloadTierTable }) => preloadTierTable())
    .catch((error) => console.warn('[TierColor] Preload failed:', error))
}

async function loadProgressMap(): Promise<ProgressMap> {
  return new Map((await db.epubProgress.toArray()).map((progress) => [progress.bookId, progress]))
}

async function loadReadingMs(day: string): Promise<number> {
  const sessions = await db.readingSessions.where('dateKey').equals(day).toArray()
  return sessions.reduce((sum, { totalMs }) => sum + totalMs, 0)
}
