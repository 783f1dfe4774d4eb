import { createStore } from '../../utils/store'
import { nativeBridge } from '../nativeBridge'
import {
  querySystemTheme,
  type ResolvedTheme,
  readSystemDark,
  watchSystemTheme,
} from './systemTheme'

export type ThemeMode = 'light' | 'dark' | 'system'

interface ThemeState {
  /** The user's choice. */
  mode: ThemeMode
  systemDark: boolean
}

/** The script in the page head reads the same key before anything else loads. */
export const THEME_KEY = 'vesk_theme'

const store = createStore<ThemeState>({ mode: readStoredTheme(), systemDark: readSystemDark() })
let watching = false

export const getThemeState = store.get
export const subscribeTheme = store.subscribe

export function resolveTheme({ mode, systemDark }: ThemeState): ResolvedTheme {
  if (mode === 'system') return systemDark ? 'dark' : 'light'
  return mode
}

/** The stored choice; anything unknown or unreadable counts as light. */
function readStoredTheme(): ThemeMode {
  try {
    const stored = localStorage.getItem(THEME_KEY)
    return stored === 'dark' || stored === 'system' ? stored : 'light'
  } catch {
    return 'light'
  }
}

export function setTheme(mode: ThemeMode): void {
  if (mode === store.get().mode) return
  try {
    localStorage.setItem(THEME_KEY, mode)
  } catch {
    // The choice still holds for this run.
  }
  if (nativeBridge.isNative()) {
    nativeBridge.preferences.set({ key: THEME_KEY, value: mode }).catch(() => {})
  }
  store.set({ ...store.get(), mode })
}

function setSystemDark(systemDark: boolean): void {
  if (systemDark !== store.get().systemDark) store.set({ ...store.get(), systemDark })
}

/** Follows the system's appearance from the first call until the page closes. */
export function startSystemThemeWatch(): void {
  if (watching) return
  watching = true
  querySystemTheme().then((theme) => setSystemDark(theme === 'dark'))
  watchSystemTheme((theme) => setSystemDark(theme === 'dark'))
}
