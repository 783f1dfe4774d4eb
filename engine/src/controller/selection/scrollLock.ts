import type { View } from '../../view'

let locked: { container: HTMLElement; overflow: string } | null = null

/** The element that scrolls the chapters; fixed-layout pages do not scroll. */
export function getScrollContainer(view: View): HTMLElement | null {
  return view.renderer.shadowRoot?.getElementById('container') ?? null
}

/**
 * Holds the page under a finger that selects text. The browser scrolls for such a finger too, which
 * would also be taken for reading on.
 */
export function lockScroll(view: View): void {
  const container = getScrollContainer(view)
  if (!container || locked) return
  locked = { container, overflow: container.style.overflow }
  container.style.overflow = 'hidden'
}

export function unlockScroll(): void {
  if (locked) locked.container.style.overflow = locked.overflow
  locked = null
}
