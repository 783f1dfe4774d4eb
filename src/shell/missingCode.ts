/**
 * Older browsers remember that a script could not be had, and ask for it again only on a new page. A
 * tap that needs such a script therefore reloads the page once the site answers. Returns what stops
 * the watch.
 */
export function watchMissingCode(): () => void {
  // The messages name the script, except in Safari.
  const failures = new Set<string>()
  const onFailure = async ({ payload: { message } }: VitePreloadErrorEvent) => {
    const isRepeated = failures.has(message)
    failures.add(message)
    // A download in the background must not take the page away from its reader.
    if (!isRepeated || navigator.userActivation?.isActive === false) return
    const site = await fetch(location.pathname, { cache: 'no-store' }).catch(() => undefined)
    if (site?.ok) location.reload()
  }
  window.addEventListener('vite:preloadError', onFailure)
  return () => window.removeEventListener('vite:preloadError', onFailure)
}
