/*
 * Keeps the progress that the controls show and passes on the places worth storing. A location
 * report is first turned into progress, then published through a throttle, and, depending on its
 * origin, handed to the delayed save. Showing and saving are separate: a report can be shown
 * without being saved. Page events and the stop push out whatever still waits.
 */
import type { NavigationOrigin, ReaderLocation } from '../../../engine/src/protocol'
import type { EpubProgress } from '../../db/database'
import { watchAppState } from '../../platform/appState'
import { createStore } from '../../utils/store'
import {
  flushAndReset,
  parkAndFlushProgress,
  type ReaderProgress,
  saveProgressDebounced,
} from './progressSaving'

const PROGRESS_STATE_THROTTLE_MS = 100
/** A jump is followed by reports of the layout settling, which look like the user's moves. */
const NAVIGATION_SAVE_GUARD_MS = 800

/** Turns the page's location reports into the progress that is shown, and decides which are saved. */
export function createProgressTracker(bookId: number, saved: EpubProgress | null, saves: boolean) {
  const progress = createStore<ReaderProgress>({
    cfi: saved?.cfi ?? '',
    percentage: saved?.percentage ?? 0,
    currentPage: saved?.bookCurrentPage ?? 0,
    totalPages: saved?.bookTotalPages ?? 0,
    chapterTitle: saved?.chapterTitle ?? '',
    chapterHref: '',
  })
  let publishedAt = 0
  let trailingTimer: ReturnType<typeof setTimeout> | undefined
  let guardEnd = 0

  function publish(next: ReaderProgress, force: boolean): void {
    // An older waiting report must not overwrite this one. After a publish at 1000 ms, a report at
    // 1030 waits 70 ms; another at 1060 replaces it and waits 40, so the latest is shown at 1100.
    clearTimeout(trailingTimer)
    const wait = publishedAt + PROGRESS_STATE_THROTTLE_MS - Date.now()
    if (force || wait <= 0) {
      publishedAt = Date.now()
      progress.set(next)
    } else {
      trailingTimer = setTimeout(() => publish(next, true), wait)
    }
  }

  // The place to return to may differ from the one shown; the store keeps the location's own.
  function save(next: ReaderProgress, { returnCfi = next.cfi }: ReaderLocation): void {
    if (saves) saveProgressDebounced(bookId, { ...next, cfi: returnCfi })
  }

  return {
    progress,

    handleRelocated(location: ReaderLocation, origin: NavigationOrigin): void {
      const next = progressOf(location)
      publish(next, origin !== 'user')
      if (origin === 'navigation') {
        guardEnd = Date.now() + NAVIGATION_SAVE_GUARD_MS
        save({ ...next, jumped: true }, location)
      } else if (origin === 'user' && Date.now() >= guardEnd) {
        // Reports from loading and restoring match neither branch, so opening a book does not
        // rewrite its place.
        save(next, location)
      }
    },

    handleCurrentLocation(location: ReaderLocation): void {
      const next = progressOf(location)
      publish(next, true)
      save(next, location)
    },

    /** Stores the position whenever the page may go away, and when the returned function is called. */
    start(): () => void {
      const listening = new AbortController()
      // Parking happens synchronously before the database write starts, so the place survives if
      // the page is gone first.
      const rescue = () => parkAndFlushProgress(bookId)
      document.addEventListener('visibilitychange', () => document.hidden && rescue(), listening)
      window.addEventListener('pagehide', rescue, listening)
      watchAppState((isActive) => isActive || rescue(), listening.signal)
      return () => {
        listening.abort()
        // A throttled update still waiting is dropped, as it would reach the store after the stop;
        // the position to be saved waits elsewhere and is written next.
        clearTimeout(trailingTimer)
        void flushAndReset(bookId)
      }
    },
  }
}

function progressOf(location: ReaderLocation): ReaderProgress {
  return {
    cfi: location.cfi,
    percentage: location.percentage,
    currentPage: location.bookCurrentPage,
    totalPages: location.bookTotalPages,
    chapterTitle: location.chapterTitle,
    chapterHref: location.chapterHref ?? '',
    sectionIndex: location.sectionIndex,
    fraction: location.chapterFraction,
    scrollTop: location.scrollTop,
    readFraction: readFractionOf(location),
  }
}

/** Pages report no fraction, and that of scrolled text, taken at the screen's top, never reaches 1. */
function readFractionOf(location: ReaderLocation): number {
  // Pages come first so that the last screen counts as finished: page 4 of 4 gives 1 even at a
  // scrolled fraction of 0.75. Page 3 of 4 without a fraction gives 0.75.
  const byPages = location.chapterCurrentPage / location.chapterTotalPages
  return byPages >= 1 ? 1 : (location.chapterFraction ?? byPages)
}
