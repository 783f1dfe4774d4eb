import { watchAppState } from '../../platform/appState'
import type { StudyEngine } from './engine'

/** Tells the session what the user does, until the returned function is called. */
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
