/**
 * Older browsers remember that a script could not be had, and ask for it again only on a new page. A
 * tap that needs such a script therefore reloads the page once the site answers. Returns what stops
 * the watch.
 */
export function watchMissingCode(): () => void {
  // The messages name the script, except in Safari.
  const failures = new Set<string>()
  let hasPressed = false
  const onPress = () => {
    hasPressed = true
  }
  const onFailure = async ({ payload: { message } }: VitePreloadErrorEvent) => {
    const isRepeated = failures.has(message)
    failures.add(message)
    // A download in the background must not take the page away from its reader, and a script that
    // never comes must not reload it for ever. Firefox before 120 doesn't tell of a tap by itself.
    if (!isRepeated || !(navigator.userActivation?.isActive ?? hasPressed)) return
    const site = await fetch(location.pathname, { cache: 'no-store' }).catch(() => undefined)
    if (site?.ok) location.reload()
  }
  window.addEventListener('pointerdown', onPress, true)
  window.addEventListener('vite:preloadError', onFailure)
  return () => {
    window.removeEventListener('pointerdown', onPress, true)
    window.removeEventListener('vite:preloadError', onFailure)
  }
}
