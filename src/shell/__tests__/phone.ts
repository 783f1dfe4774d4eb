/*
 * Swaps parts of the native bridge for fakes held in memory: calls are logged as text, and
 * listeners are kept by event name so that a test can send events with emit. The app and theme
 * parts share one listener map, so an event name reaches the listeners of both.
 */
import { nativeBridge } from '../../platform/nativeBridge'

/** Puts a phone behind the bridge for one test file; call it before the app is imported or drawn. */
export function fakePhone() {
  const listeners = new Map<string, Set<(data: never) => void>>()
  const calls: string[] = []
  // Only the option values are logged: { style: 'DARK' } passed to setStyle gives "setStyle DARK",
  // and exitApp without options gives "exitApp" after the trim.
  const record = (name: string) => async (options?: object) => {
    calls.push(`${name} ${Object.values(options ?? {}).join(' ')}`.trim())
  }
  const addListener = async (event: string, listener: (data: never) => void) => {
    const group = listeners.get(event) ?? new Set()
    listeners.set(event, group.add(listener))
    return { remove: async () => void group.delete(listener) }
  }
  Object.assign(nativeBridge, {
    isNative: () => true,
    app: {
      ...nativeBridge.app,
      addListener,
      exitApp: record('exitApp'),
      getInfo: async () => ({ id: 'app.vantrel', name: 'Vantrel', version: '0.1.0', build: '1' }),
    },
    statusBar: { setStyle: record('setStyle') },
    preferences: { ...nativeBridge.preferences, set: record('set') },
    themeBridge: {
      addListener,
      getSystemTheme: async () => ({ theme: 'light' }),
      setWindowBackground: record('setWindowBackground'),
    },
  })
  return {
    calls,
    emit: (event: string, data: object = {}) => {
      // Goes over a copy, so a listener that adds or removes others does not change the round
      // under way.
      for (const listener of [...(listeners.get(event) ?? [])]) listener(data as never)
    },
  }
}
