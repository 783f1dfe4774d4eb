/*
 * Effects bring the device in line with the book's theme and brightness, the latter only on a
 * native platform once the settings have loaded.
 */
import { useEffect } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { setStatusBarStyle } from '../../platform/theme/systemTheme'
import { getThemeState, resolveTheme } from '../../platform/theme/themeStore'
import type { ReaderSettings } from '../appearance/useReaderSettings'

/** Sets the phone's status bar and brightness for the book, and resets both on unmount. */
export function useDeviceDisplay({ theme, brightness, isLoading }: ReaderSettings): void {
  useEffect(() => setStatusBarStyle(theme === 'dark' ? 'dark' : 'light'), [theme])
  // The theme is looked up in the cleanup itself, so one changed during reading counts.
  useEffect(() => () => setStatusBarStyle(resolveTheme(getThemeState())), [])

  useEffect(() => {
    if (isLoading || !nativeBridge.isNative()) return
    nativeBridge.brightness.setBrightness({ brightness }).catch(() => {})
    // Also runs before each new brightness is set, not just on unmount.
    return () => void nativeBridge.brightness.resetBrightness().catch(() => {})
  }, [brightness, isLoading])
}
