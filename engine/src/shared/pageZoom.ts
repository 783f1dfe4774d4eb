/** How far the reader has zoomed in with two fingers; a frame itself always answers 1. */
export function pageZoom(): number {
  try {
    return window.top?.visualViewport?.scale ?? 1
  } catch {
    // The app around the frame is of another origin.
    return 1
  }
}
