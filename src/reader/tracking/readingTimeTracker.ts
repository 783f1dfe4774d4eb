import { type ReadingTimeEntry, splitByHour, upsertReadingTime } from '../../db/database'
import { watchAppState } from '../../platform/appState'
import { parkedRecords } from './parkedRecords'

/** Reading time that has not been stored yet. */
interface Span {
  start: number
  isNewSession: boolean
}

const READING_TIME_TICK_MS = 5000
const READING_TIME_COMMIT_MS = 15_000
const READING_IDLE_TIMEOUT_MS = 60_000
/** No tick comes while the device sleeps, and sleep is not reading. */
const MAX_COUNTED_IDLE_MS = READING_IDLE_TIMEOUT_MS + READING_TIME_TICK_MS

const pendingReadingTimes = parkedRecords<{ entries: ReadingTimeEntry[] }>('nrt_dirty_')

/** Counts the time for which a book is in front and in use. */
export function createReadingTimeTracker(bookId: number) {
  /** Missing while paused. */
  let span: Span | undefined
  let lastInput = 0
  let hadFocus = false

  function takeSlices(): ReadingTimeEntry[] {
    if (!span) return []
    const { start, isNewSession } = span
    span = undefined
    const end = Math.min(Date.now(), lastInput + MAX_COUNTED_IDLE_MS)
    return splitByHour(start, end).map((slice, index) => ({
      ...slice,
      isNewSession: isNewSession && index === 0,
    }))
  }

  function pause(): void {
    void upsertReadingTime(bookId, takeSlices())
  }

  function park(): void {
    const entries = [...takeParked(bookId), ...takeSlices()]
    if (entries.length) pendingReadingTimes.save(bookId, { entries })
  }

  function noteActivity(): void {
    if (Date.now() - lastInput > MAX_COUNTED_IDLE_MS) pause()
    lastInput = Date.now()
    hadFocus = document.hasFocus()
    span ??= { start: lastInput, isNewSession: true }
  }

  function tick(): void {
    if (!span) return
    const now = Date.now()
    // When the focus leaves from inside the reader frame, this window gets no blur event.
    const hasLostFocus = hadFocus && !document.hasFocus()
    if (hasLostFocus || now - lastInput >= READING_IDLE_TIMEOUT_MS) {
      pause()
    } else if (now - span.start >= READING_TIME_COMMIT_MS) {
      pause()
      span = { start: now, isNewSession: false }
    }
  }

  return {
    /** For input inside the reader frame, which the app's window does not hear. */
    noteActivity,

    /** Begins a session; the returned function stores the rest of it. */
    start(): () => void {
      void upsertReadingTime(bookId, takeParked(bookId))
      noteActivity()
      const listening = new AbortController()
      const { signal } = listening
      const follow = (isInFront: boolean) => (isInFront ? noteActivity() : pause())
      for (const event of ['touchstart', 'pointerdown', 'keydown', 'focus']) {
        window.addEventListener(event, noteActivity, { passive: true, signal })
      }
      // A tap into the book takes the focus from the window, but not from the document.
      window.addEventListener('blur', () => setTimeout(() => document.hasFocus() || pause()), {
        signal,
      })
      document.addEventListener('visibilitychange', () => follow(!document.hidden), { signal })
      watchAppState(follow, signal)
      document.addEventListener('freeze', park, { signal })
      window.addEventListener('pagehide', park, { signal })
      window.addEventListener('beforeunload', park, { signal })
      const ticker = setInterval(tick, READING_TIME_TICK_MS)
      return () => {
        listening.abort()
        clearInterval(ticker)
        pause()
      }
    },
  }
}

function takeParked(bookId: number): ReadingTimeEntry[] {
  const entries = pendingReadingTimes.take(bookId)?.entries
  return Array.isArray(entries) ? entries : []
}
