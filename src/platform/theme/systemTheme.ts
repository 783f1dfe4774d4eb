import { prefersDark, watchPrefersDark } from '../../utils/mediaPreferences'
import { nativeBridge } from '../nativeBridge'

export type ResolvedTheme = 'light' | 'dark'

declare global {
  /** Set by the native side before the first line of script runs. */
  var NuvikSystem: { isDark?: () => boolean } | undefined
}

const WINDOW_BACKGROUND: Record<ResolvedTheme, string> = { dark: '#1A1C1E', light: '#F2F4F8' }

/** The system's appearance as known at once; asking the native side takes a moment longer. */
export function readSystemDark(): boolean {
  return readNativeSystemDark() ?? prefersDark()
}

function readNativeSystemDark(): boolean | undefined {
  if (!nativeBridge.isNative() || typeof globalThis.NuvikSystem?.isDark !== 'function') return
  try {
    return globalThis.NuvikSystem.isDark() === true
  } catch {
    return undefined
  }
}

export async function querySystemTheme(): Promise<ResolvedTheme> {
  if (nativeBridge.isNative()) {
    try {
      const { theme } = await nativeBridge.themeBridge.getSystemTheme()
      return themeOf(theme === 'dark')
    } catch {
      // An older native side has no such call.
    }
  }
  return themeOf(prefersDark())
}

/** Calls back on every change of the system's appearance, until the page closes. */
export function watchSystemTheme(onChange: (theme: ResolvedTheme) => void): void {
  if (!nativeBridge.isNative()) {
    watchPrefersDark((dark) => onChange(themeOf(dark)))
    return
  }
  nativeBridge.themeBridge
    .addListener('systemThemeChanged', ({ theme }) => onChange(themeOf(theme === 'dark')))
    .catch(() => {})
}

/** Screens with a dark picture under the status bar set it themselves and hand it back afterwards. */
export function setStatusBarStyle(theme: ResolvedTheme): void {
  if (!nativeBridge.isNative()) return
  nativeBridge.statusBar.setStyle({ style: theme === 'dark' ? 'DARK' : 'LIGHT' }).catch(() => {})
}

/** Colours the native window behind the page, which shows while the page resizes. */
export function applyWindowBackground(theme: ResolvedTheme): void {
  if (!nativeBridge.isNative()) return
  nativeBridge.themeBridge.setWindowBackground({ color: WINDOW_BACKGROUND[theme] }).catch(() => {})
}

function themeOf(dark: boolean): ResolvedTheme {
  return dark ? 'dark' : 'light'
}
