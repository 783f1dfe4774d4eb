/*
 * Joins the stored choice and the system's appearance into one theme, and writes it to the page,
 * the status bar and the native window whenever the resolved value changes.
 */
import { useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import { applyWindowBackground, type ResolvedTheme, setStatusBarStyle } from './systemTheme'
import {
  getThemeState,
  resolveTheme,
  setTheme,
  startSystemThemeWatch,
  subscribeTheme,
  type ThemeMode,
} from './themeStore'

interface Theme {
  theme: ThemeMode
  resolvedTheme: ResolvedTheme
  setTheme: (mode: ThemeMode) => void
}

/** Applies the theme to the page and the native window, and lets the caller change it. */
export function useTheme(): Theme {
  const state = useSyncExternalStore(subscribeTheme, getThemeState)
  const resolvedTheme = resolveTheme(state)
  useEffect(startSystemThemeWatch, [])
  // A layout effect runs before the browser paints, so the new state isn't first shown in the old
  // colours.
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = resolvedTheme
    setStatusBarStyle(resolvedTheme)
    applyWindowBackground(resolvedTheme)
  }, [resolvedTheme])
  return { theme: state.mode, resolvedTheme, setTheme }
}
