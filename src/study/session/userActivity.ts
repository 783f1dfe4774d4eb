import { watchAppState } from '../../platform/appState'
import type { StudyEngine } from './engine'

/**
 * Reports input and the visibility of the page to the session, until the returned function is
 * called.
 */
export function watchUserActivity({ noteActivity, wake, hide }: StudyEngine): () => void {
  const ended = new AbortController()
  const { signal } = ended
  for (const event of ['touchstart', 'click', 'keydown', 'mousedown']) {
    document.addEventListener(event, noteActivity, { capture: true, passive: true, signal })
  }
  document.addEventListener(
    'visibilitychange',
    () => (document.visibilityState === 'visible' ? wake() : hide()),
    { signal },
  )
  watchAppState((isActive) => (isActive ? wake() : hide()), signal)
  return () => ended.abort()
}
