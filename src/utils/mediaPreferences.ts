const DARK = '(prefers-color-scheme: dark)'

/** What the browser reports as the system's appearance. */
export function prefersDark(): boolean {
  return matchMedia(DARK).matches
}

/** Calls back on every change of the system's appearance, until the page closes. */
export function watchPrefersDark(onChange: (dark: boolean) => void): void {
  matchMedia(DARK).addEventListener('change', ({ matches }) => onChange(matches))
}

export function prefersReducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}

export function scrollBehavior(): ScrollBehavior {
  return prefersReducedMotion() ? 'instant' : 'smooth'
}
