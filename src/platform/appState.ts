import { nativeBridge } from './nativeBridge'

/** Tells when the phone app goes to the background or comes back, until `signal` aborts. */
export function watchAppState(listener: (isActive: boolean) => void, signal: AbortSignal): void {
  if (!nativeBridge.isNative()) return
  const registration = nativeBridge.app.addListener('appStateChange', ({ isActive }) => {
    if (!signal.aborted) listener(isActive)
  })
  registration.catch(() => {})
  signal.addEventListener('abort', () => {
    registration.then((handle) => handle.remove()).catch(() => {})
  })
}
