import { useSyncExternalStore } from 'react'
import { dateKey } from './days'

/** One timer set for midnight would be late after the device has slept. */
const CHECK_INTERVAL_MS = 30_000

/** Today's day key; renders again when the day changes. */
export function useTodayKey(): string {
  return useSyncExternalStore(watchClock, () => dateKey(Date.now()))
}

function watchClock(check: () => void): () => void {
  const timer = setInterval(check, CHECK_INTERVAL_MS)
  document.addEventListener('visibilitychange', check)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', check)
  }
}
