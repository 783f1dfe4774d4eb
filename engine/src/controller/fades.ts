import { nextFrame } from '../paginator/animation'
import { page, shownChapters } from './page'

const FADE_MS = 180
/** The text never stays hidden longer than this, even when a navigation does not end. */
const REVEAL_AFTER_MS = 1200

export function setBodyOpacity(opacity: '0' | '1', transitionMs = FADE_MS): void {
  const renderer = page.view?.renderer
  // The renderer also hides the chapters that it makes meanwhile.
  if (renderer?.setContentOpacity) {
    renderer.setContentOpacity(opacity, transitionMs)
    return
  }
  for (const { doc } of shownChapters()) {
    if (doc.body)
      Object.assign(doc.body.style, { transition: `opacity ${transitionMs}ms ease`, opacity })
  }
}

/**
 * Shows the text again once the next navigation has ended, or when the returned function is called.
 */
export function navReveal(): () => void {
  const renderer = page.view?.renderer
  let isDone = false
  const reveal = () => {
    if (isDone) return
    isDone = true
    renderer?.removeEventListener('navigated', reveal)
    clearTimeout(timer)
    void showAfterPaint()
  }
  const timer = setTimeout(reveal, REVEAL_AFTER_MS)
  renderer?.addEventListener('navigated', reveal)
  return reveal
}

/** Shows the text once its new layout has been painted twice. */
export async function showAfterPaint(): Promise<void> {
  await waitFrames(2)
  setBodyOpacity('1')
}

/** Resolves in the frame after the given number of frames. */
export async function waitFrames(count: number): Promise<void> {
  for (let frame = 0; frame <= count; frame++) await nextFrame()
}

/** Resolves when the renderer has held its position for some frames. */
export async function waitPositionSettled({
  stableFrames = 3,
  timeoutMs = 400,
} = {}): Promise<void> {
  const start = performance.now()
  let last: number | undefined
  for (let stable = 0; stable < stableFrames && performance.now() - start <= timeoutMs; ) {
    await nextFrame()
    const position = page.view?.renderer.start
    if (position === undefined) return
    stable = last !== undefined && Math.abs(position - last) < 1 ? stable + 1 : 0
    last = position
  }
}
