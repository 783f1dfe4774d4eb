import { clamp } from '../shared/clamp'
import { nextFrame, wait } from './animation'
import { pageLength } from './flow'
import { navigateOnward } from './navigation'
import { adjacentIndex, type Direction } from './neighbours'
import type { PaginatorState } from './state'

/** Circumference of the ring when its mark-up does not tell. */
const RING_LENGTH = 88
const SLIDE_MS = 250
const SPINNER_DELAY = 400

/** Card mode, at a chapter's edge: the whole page follows the pull, and a ring fills beside it. */
export function showPull(
  { parts, jump }: PaginatorState,
  direction: Direction,
  displacement: number,
  progress: number,
): void {
  clearTimeout(jump.pullTimer)
  const { container, pullRing, pullProgress } = parts
  container.style.transition = ''
  container.style.transform = displacement === 0 ? '' : `translateX(${displacement}px)`

  pullRing.hidden = progress <= 0.001
  pullRing.toggleAttribute('side-prev', direction < 0)
  pullRing.toggleAttribute('committed', progress >= 0.99)
  const length = Number.parseFloat(pullProgress.dataset.circ ?? '') || RING_LENGTH
  const filled = length * clamp(progress, 0, 1)
  pullProgress.style.strokeDasharray = `${filled.toFixed(1)} ${length.toFixed(1)}`
}

export function clearPull({ parts, jump }: PaginatorState, animate: boolean): void {
  clearTimeout(jump.pullTimer)
  const { style } = parts.container
  parts.pullRing.hidden = true
  if (!style.transform) return
  style.transition = animate ? 'transform 0.2s ease-out' : ''
  style.transform = ''
  if (animate) {
    jump.pullTimer = window.setTimeout(() => {
      style.transition = ''
    }, 240)
  }
}

/**
 * Slides the page out the way it was pulled, covers the screen while the next chapter comes, and
 * fades that in. False, with the page back in its place, when there is no way on.
 */
export async function jumpChapter(state: PaginatorState, direction: Direction): Promise<boolean> {
  const { host, parts, jump } = state
  const { style } = parts.container
  if (adjacentIndex(state, direction) === null || state.promotion || state.scroll.turning)
    return false
  const away = `translateX(${-direction * pageLength(state)}px)`
  jump.isActive = true
  try {
    await slideOut(state, away)
    if (!host.isConnected) return false
    cover(state)
    style.transition = ''
    style.transform = ''
    const hasEntered = await navigateOnward(state, direction)
    if (!host.isConnected) return false
    if (hasEntered) {
      await nextFrame()
      await nextFrame()
    } else springBack(state, away)
    uncover(state)
    return hasEntered
  } finally {
    jump.isActive = false
  }
}

async function slideOut({ parts, jump }: PaginatorState, away: string): Promise<void> {
  const { container, pullRing } = parts
  clearTimeout(jump.pullTimer)
  pullRing.hidden = true
  const end = new Promise((resolve) =>
    container.addEventListener('transitionend', resolve, { once: true }),
  )
  container.style.transition = `transform ${SLIDE_MS}ms ease-in`
  container.style.transform = away
  await Promise.race([end, wait(SLIDE_MS + 50)])
}

function springBack(state: PaginatorState, away: string): void {
  const { container } = state.parts
  container.style.transform = away
  // The page must stand there before it can spring back.
  container.getBoundingClientRect()
  clearPull(state, true)
}

/** At once, in the colour of the page; the spinner only shows when the wait is long. */
function cover({ parts, jump }: PaginatorState): void {
  const { style } = parts.jumpVeil
  jump.isCovered = true
  style.transition = 'none'
  style.opacity = '1'
  style.pointerEvents = 'auto'
  requestAnimationFrame(() => {
    style.transition = ''
  })
  clearTimeout(jump.spinnerTimer)
  jump.spinnerTimer = window.setTimeout(() => {
    parts.veilSpinner.hidden = !jump.isCovered
  }, SPINNER_DELAY)
}

/** Fades the new page in, and lets touches through from the start. */
function uncover({ parts, jump }: PaginatorState): void {
  clearTimeout(jump.spinnerTimer)
  parts.veilSpinner.hidden = true
  jump.isCovered = false
  Object.assign(parts.jumpVeil.style, { transition: '', opacity: '', pointerEvents: '' })
}
