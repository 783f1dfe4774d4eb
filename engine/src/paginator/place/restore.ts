import type { PaginatorState } from '../state'
import { holdStill, isRestored, settle } from './settle'

const CHECK_MS = 100
const GIVE_UP_MS = 2500

/**
 * Scrolled flow: takes the reader back to a saved distance from the top of the current chapter. The
 * window may have to grow before it reaches that far, and nothing on the way there is reported.
 */
export function restorePosition(state: PaginatorState, distance: number): void {
  state.pin = distance
  state.restoring = true
  holdStill(state)
  settle(state, 'scroll')
  watchRestore(state)
}

export function stopWatchingRestore(state: PaginatorState): void {
  clearInterval(state.restoreTimer)
  state.restoreTimer = 0
}

function watchRestore(state: PaginatorState): void {
  stopWatchingRestore(state)
  if (isRestored(state)) {
    endRestore(state, true)
    return
  }
  const start = performance.now()
  state.restoreTimer = window.setInterval(() => {
    if (isRestored(state)) endRestore(state, true)
    else if (performance.now() - start > GIVE_UP_MS) endRestore(state, false)
  }, CHECK_MS)
}

function endRestore(state: PaginatorState, isReached: boolean): void {
  stopWatchingRestore(state)
  state.restoring = false
  // A position short of the saved one must not replace it.
  if (isReached) settle(state, 'scroll')
  state.host.dispatchEvent(new Event('location-ready'))
}
