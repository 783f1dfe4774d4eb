import { clamp } from '../../utils/clamp'
import { prefersReducedMotion } from '../../utils/mediaPreferences'
import { springResidual } from './collapsePhysics'

/** Moves the cover without a render: every part of the home reads one inherited CSS property. */
export interface CoverMotion {
  /** The progress on screen. */
  shown: () => number
  /** Follows a finger; stops a running animation. */
  follow: (progress: number) => void
  /** Springs into a state from the progress on screen; `speed` is in progress per millisecond. */
  settle: (collapsed: boolean, speed?: number) => void
}

const PROGRESS = '--home-p'
const SMALL_MOVE = 0.002
const SETTLED_RESIDUAL = 0.0015
const LONGEST_SETTLE_MS = 600

export function createCoverMotion(
  root: HTMLElement,
  setCollapsed: (collapsed: boolean) => void,
): CoverMotion {
  let frame = 0
  const shown = () => Number(getComputedStyle(root).getPropertyValue(PROGRESS))
  const write = (progress: number) => root.style.setProperty(PROGRESS, progress.toFixed(4))

  function follow(progress: number) {
    cancelAnimationFrame(frame)
    delete root.dataset.animating
    root.dataset.dragging = 'true'
    write(progress)
  }

  function settle(collapsed: boolean, speed = 0) {
    cancelAnimationFrame(frame)
    root.dataset.animating = 'true'
    const target = Number(collapsed)
    const distance = target - shown()
    const jumps = Math.abs(distance) < SMALL_MOVE || prefersReducedMotion()
    const residualAt = jumps ? () => 0 : springResidual(distance, speed)
    const startedAt = performance.now()
    const draw = () => {
      const elapsed = performance.now() - startedAt
      const residual = residualAt(elapsed)
      write(clamp(target - residual, 0, 1))
      const moves = Math.abs(residual) > SETTLED_RESIDUAL && elapsed < LONGEST_SETTLE_MS
      frame = requestAnimationFrame(moves ? draw : () => finish(collapsed))
    }
    frame = requestAnimationFrame(() => {
      draw()
      setCollapsed(collapsed)
    })
  }

  /** Hands the progress back to the stylesheet. */
  function finish(collapsed: boolean) {
    root.style.removeProperty(PROGRESS)
    delete root.dataset.dragging
    delete root.dataset.animating
    root.dataset.scroll = collapsed ? 'free' : 'lock'
  }

  return { shown, follow, settle }
}
