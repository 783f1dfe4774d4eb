const DARK = '(prefers-color-scheme: dark)'

/** What the browser reports as the system's appearance. */
export function prefersDark(): boolean {
  return matchMedia(DARK).matches
}

/** Calls back on every change of the system's appearance; returns the way to stop. */
export function watchPrefersDark(onChange: (dark: boolean) => void): () => void {
  const query = matchMedia(DARK)
  const listener = () => onChange(query.matches)
  query.addEventListener('change', listener)
  return () => query.removeEventListener('change', listener)
}

export function prefersReducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}

export function scrollBehavior(): ScrollBehavior {
  return prefersReducedMotion() ? 'instant' : 'smooth'
}
