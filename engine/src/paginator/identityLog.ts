import { chaptersInOrder } from './contents'
import { position } from './flow'
import { readingPoint } from './place/settle'
import { indexAt } from './scrollWindow'
import type { PaginatorState } from './state'

declare global {
  interface Window {
    /** Set in the console to log why a scrolled chapter did or did not become the current one. */
    __nuvikIdentityLog?: unknown
  }
}

export function logIdentity(state: PaginatorState, reason: string | undefined): void {
  const log = window.__nuvikIdentityLog
  if (!Array.isArray(log)) return
  log.push({
    t: Math.round(performance.now()),
    reason,
    st: Math.round(position(state) * 10) / 10,
    promote: state.index,
    derived: indexAt(state, readingPoint(state)),
    suppress: state.restoring,
    promoting: state.promotion !== null,
    kids: chaptersInOrder(state).map(({ view: { element }, index }) => [
      index,
      element.offsetTop,
      element.offsetHeight,
    ]),
  })
}
