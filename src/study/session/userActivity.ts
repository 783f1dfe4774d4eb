import { nativeBridge } from '../../platform/nativeBridge'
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
  if (nativeBridge.isNative()) {
    const registration = nativeBridge.app.addListener('appStateChange', ({ isActive }) =>
      isActive ? wake() : hide(),
    )
    signal.addEventListener('abort', () => {
      registration.then((handle) => handle.remove()).catch(() => {})
    })
  }
  return () => ended.abort()
}
