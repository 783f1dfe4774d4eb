/**
 * How far the user has zoomed in with two fingers. Asks the top window: a frame always reports 1.
 */
export function pageZoom(): number {
  try {
    return window.top?.visualViewport?.scale ?? 1
  } catch {
    // The app around the frame is of another origin.
    return 1
  }
}
