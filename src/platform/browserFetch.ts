interface BrowserFetch {
  /** Undefined when the frame has no window. */
  fetch: typeof fetch | undefined
  /** To be called once the body has been read. */
  remove: () => void
}

/**
 * The browser's own `fetch`. The native shell replaces the page's with one that waits for the whole
 * body and can't read files; a fresh frame still has the browser's.
 */
export function openBrowserFetch(): BrowserFetch {
  const frame = document.createElement('iframe')
  frame.hidden = true
  document.body.append(frame)
  const page = frame.contentWindow
  return { fetch: page?.fetch.bind(page), remove: () => frame.remove() }
}
