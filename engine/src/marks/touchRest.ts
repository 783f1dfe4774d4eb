/**
 * A touch may be a tap on a word. For so long after it nothing is written into the chapters, since the
 * browser would lay them out before it shows what the word means.
 */
const TOUCH_REST_MS = 1000

let restsUntil = 0

export function restAfterTouches(doc: Document): void {
  const rest = () => {
    restsUntil = performance.now() + TOUCH_REST_MS
  }
  // A busy Chromium can leave out the first of the two.
  for (const type of ['pointerdown', 'touchstart']) {
    doc.addEventListener(type, rest, { capture: true, passive: true })
  }
}

/** The touch has moved the reader on: what is now in view needs its marks. */
export function endTouchRest(): void {
  restsUntil = 0
}

/** Milliseconds for which marks still have to wait. */
export function touchRest(): number {
  return Math.max(0, restsUntil - performance.now())
}
