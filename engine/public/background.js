// Runs before anything is painted, so that a dark page does not open with a white flash.
try {
  const style = JSON.parse(new URLSearchParams(location.search).get('style') ?? '{}')
  document.documentElement.style.backgroundColor = style.backgroundColor ?? '#1a1a1a'
} catch {
  // The page opens all the same.
}
