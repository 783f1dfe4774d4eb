// A file of its own: the page's policy forbids scripts written into it, because chapters inherit it.

// Before anything is painted, so that a dark page does not open with a white flash.
try {
  const style = JSON.parse(
    new URLSearchParams(location.search || location.hash.slice(1)).get('style') ?? '{}',
  )
  document.documentElement.style.backgroundColor = style.backgroundColor ?? '#1a1a1a'
} catch {
  // The page opens all the same.
}
// The app waits for this page, and scripts that do not come or do not run cannot tell it why.
addEventListener(
  'error',
  ({ target, message }) => {
    if ('hostBridge' in window || target instanceof HTMLLinkElement) return
    parent.postMessage({ type: 'onError', data: { message } }, '*')
  },
  true,
)
