// Runs before the first paint, so a reload in the dark never flashes white.
// The build writes it into the app's page.
;(() => {
  // The page holds the beginning of the home, which no other start shows.
  document.documentElement.dataset.start = location.hash.slice(1) || '/'
  try {
    const stored = localStorage.getItem('vesk_theme')
    let dark = stored === 'dark'
    if (stored === 'system') {
      const native = window.NuvikSystem
      dark =
        typeof native?.isDark === 'function'
          ? native.isDark() === true
          : matchMedia('(prefers-color-scheme: dark)').matches
    }
    document.documentElement.dataset.theme = dark ? 'dark' : 'light'
    document
      .querySelector('meta[name="theme-color"]')
      .setAttribute('content', dark ? '#0f0f1a' : '#F2F4F8')
  } catch {
    // The app sets the theme on its first render.
  }
})()
